/** The commands and events of the DevTools protocol that the host uses, and no others. */
export interface Commands {
  'Browser.close': Command
  'Browser.getWindowForTarget': Command<{ targetId: string }, { windowId: number; bounds: Bounds }>
  'Browser.setWindowBounds': Command<{ windowId: number; bounds: Bounds }>
  'Browser.grantPermissions': Command<{ origin: string; permissions: string[] }>
  'Browser.setDownloadBehavior': Command<{ behavior: 'deny' | 'allow' | 'default'; downloadPath?: string }>
  'DOM.getFileInfo': Command<{ objectId: string }, { path: string }>
  'Emulation.setDeviceMetricsOverride': Command<{
    width: number
    height: number
    mobile: boolean
    scale: number
    deviceScaleFactor: number
  }>
  'Fetch.enable': Command<{ patterns: { urlPattern: string; resourceType?: string }[] }>
  'Fetch.continueRequest': Command<{ requestId: string }>
  'Fetch.failRequest': Command<{ requestId: string; errorReason: 'Aborted' | 'BlockedByClient' }>
  'Fetch.fulfillRequest': Command<{
    requestId: string
    responseCode: number
    responseHeaders: { name: string; value: string }[]
    body?: Uint8Array
  }>
  'Inspector.enable': Command
  'Network.clearBrowserCache': Command
  'Page.close': Command
  'Page.enable': Command
  'Page.addScriptToEvaluateOnNewDocument': Command<{ source: string; worldName?: string }>
  'Page.handleJavaScriptDialog': Command<{ accept: boolean }>
  'Page.navigate': Command<{ url: string }, { errorText?: string }>
  'Page.reload': Command
  'Page.resetNavigationHistory': Command
  'Runtime.enable': Command
  'Runtime.addBinding': Command<{ name: string; executionContextName: string }>
  'Runtime.runIfWaitingForDebugger': Command
  'Runtime.evaluate': Command<EvaluateParams, Evaluated>
  'Runtime.callFunctionOn': Command<{
    functionDeclaration: string
    arguments: { value: unknown }[]
    uniqueContextId: string
    silent: boolean
  }>
  'Runtime.getProperties': Command<
    { objectId: string; ownProperties: boolean },
    { result: { name: string; value?: RemoteObject }[] }
  >
  'Target.activateTarget': Command<{ targetId: string }>
  'Target.closeTarget': Command<{ targetId: string }>
  'Target.createTarget': Command<{ url: string; newWindow: boolean }, { targetId: string }>
  'Target.setAutoAttach': Command<{
    autoAttach: boolean
    waitForDebuggerOnStart: boolean
    flatten: boolean
    filter: { type: string; exclude?: boolean }[]
  }>
}

export interface Events {
  'Fetch.requestPaused': PausedRequest
  'Inspector.targetCrashed': object
  'Page.domContentEventFired': object
  'Page.frameNavigated': { frame: { id: string; url: string; urlFragment?: string } }
  'Page.frameRequestedNavigation': { frameId: string; url: string }
  'Page.frameStartedNavigating': { frameId: string; url: string }
  'Page.frameStoppedLoading': { frameId: string }
  'Page.javascriptDialogOpening': { type: 'alert' | 'confirm' | 'prompt' | 'beforeunload' }
  'Page.navigatedWithinDocument': { frameId: string; url: string }
  'Page.windowOpen': { url: string }
  'Runtime.bindingCalled': { executionContextId: number; payload: string }
  'Runtime.executionContextCreated': { context: ExecutionContext }
  'Runtime.executionContextDestroyed': { executionContextId: number }
  'Runtime.executionContextsCleared': object
  'Target.attachedToTarget': { sessionId: string; targetInfo: { targetId: string; url: string } }
  'Target.detachedFromTarget': { sessionId: string }
}

interface Command<Params = object, Result = object> {
  params: Params
  result: Result
}

export interface Bounds {
  left?: number
  top?: number
  width?: number
  height?: number
  windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen'
}

interface ExecutionContext {
  id: number
  uniqueId: string
  origin: string
  name: string
  auxData?: { frameId?: string }
}

export interface PausedRequest {
  requestId: string
  frameId: string
  resourceType: string
  request: {
    url: string
    method: string
    headers: Record<string, string>
    postDataEntries?: { bytes: Uint8Array }[]
  }
}

interface EvaluateParams {
  expression: string
  awaitPromise?: boolean
  returnByValue?: boolean
  userGesture?: boolean
  uniqueContextId?: string
}

interface Evaluated {
  result: RemoteObject
  exceptionDetails?: { text: string; exception?: { description?: string } }
}

export interface RemoteObject {
  value?: unknown
  objectId?: string
}
