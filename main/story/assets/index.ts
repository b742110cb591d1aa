// What a novel is about, and where its chapters speak of it.
export {}
