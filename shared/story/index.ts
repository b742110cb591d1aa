/** The relation from an event to each asset that took part in it. It is stored, so pages translate it. */
export const EVENT_INVOLVED_RELATION_TYPE = '参与'
