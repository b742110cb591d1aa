/** The commands and events of the DevTools protocol that the host uses, and no others. */
export interface Commands {
  'Browser.close': Command
  'Browser.getVersion': Command<object, { userAgent: string }>
  'Browser.getWindowForTarget': Command<{ targetId: string }, { windowId: number; bounds: Bounds }>
  'Browser.setWindowBounds': Command<{ windowId: number; bounds: Bounds }>
  'Browser.grantPermissions': Command<{ origin: string; permissions: string[] }>
  'Browser.setDownloadBehavior': Command<{
    behavior: 'deny' | 'allow' | 'default'
    downloadPath?: string
    browserContextId?: string
  }>
  'DOM.getFileInfo': Command<{ objectId: string }, { path: string }>
  'Emulation.setDeviceMetricsOverride': Command<{
    width: number
    height: number
    mobile: boolean
    scale: number
    deviceScaleFactor: number
  }>
  'Fetch.enable': Command<{
    patterns: { urlPattern: string; resourceType?: string; requestStage?: 'Request' | 'Response' }[]
  }>
  'Fetch.continueRequest': Command<{ requestId: string }>
  'Fetch.failRequest': Command<{ requestId: string; errorReason: 'Aborted' | 'BlockedByClient' }>
  'Fetch.fulfillRequest': Command<{
    requestId: string
    responseCode: number
    /**
     * A list and not a record, because a header such as Set-Cookie may stand in an answer more
     * than once.
     */
    responseHeaders: { name: string; value: string }[]
    /**
     * Raw bytes, which CBOR can carry; over JSON the protocol takes base64 text here.
     */
    body?: Uint8Array
  }>
  'Inspector.enable': Command
  'Network.clearBrowserCache': Command
  'Network.enable': Command
  'Page.close': Command
  'Page.enable': Command
  'Page.createIsolatedWorld': Command<{ frameId: string; worldName: string }, { executionContextId: number }>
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
  'Target.attachToTarget': Command<{ targetId: string; flatten: boolean }, { sessionId: string }>
  'Target.closeTarget': Command<{ targetId: string }>
  'Target.createBrowserContext': Command<
    { proxyServer: string; proxyBypassList: string },
    { browserContextId: string }
  >
  'Target.createTarget': Command<
    { url: string; newWindow?: boolean; browserContextId?: string },
    { targetId: string }
  >
  'Target.disposeBrowserContext': Command<{ browserContextId: string }>
  'Target.setAutoAttach': Command<{
    autoAttach: boolean
    /**
     * A new target then stands still until Runtime.runIfWaitingForDebugger is sent in its session,
     * which leaves time to set it up.
     */
    waitForDebuggerOnStart: boolean
    /**
     * Messages of an attached target then come over the same pipe with a sessionId, by which
     * DevToolsPipe finds their listeners.
     */
    flatten: boolean
    filter: { type: string; exclude?: boolean }[]
  }>
}

/**
 * The keys are what Session.on accepts, the values what its listener gets. DevToolsPipe casts
 * decoded messages without checking them, so a wrong shape here shows only at run time.
 */
export interface Events {
  'Fetch.requestPaused': PausedRequest
  'Inspector.targetCrashed': object
  'Network.requestWillBeSent': { requestId: string; loaderId: string; type?: string }
  'Network.loadingFinished': { requestId: string }
  'Network.loadingFailed': { requestId: string }
  'Page.domContentEventFired': object
  'Page.frameNavigated': { frame: { id: string; url: string; urlFragment?: string; loaderId: string } }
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

/**
 * Pairs what a command takes with what its promise yields. With the default params, Session.send
 * wants no second argument, as for 'Page.reload', while 'Page.navigate' must be given its url.
 */
interface Command<Params = object, Result = object> {
  params: Params
  result: Result
}

/**
 * Serves as answer and as request. In a request, fields left out stay as they are, and a state
 * other than 'normal' cannot be joined with a position or size: a maximized window is first set to
 * 'normal', then resized by a second command.
 */
export interface Bounds {
  left?: number
  top?: number
  width?: number
  height?: number
  windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen'
}

/**
 * Joins the two names of a context: Runtime.bindingCalled and Runtime.executionContextDestroyed
 * give the number, Runtime.callFunctionOn takes uniqueId. The number can recur in another renderer
 * process, uniqueId cannot.
 */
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
  /** The same for a request, for its answer, and for the requests to which it is redirected. */
  networkId?: string
  /** Either stands there when it is an answer that is paused. */
  responseStatusCode?: number
  responseErrorReason?: string
  request: {
    url: string
    method: string
    headers: Record<string, string>
    postDataEntries?: { bytes: Uint8Array }[]
  }
}

/**
 * At most one of uniqueContextId and contextId may be given; with neither, the expression runs in
 * the page's main context.
 */
interface EvaluateParams {
  expression: string
  awaitPromise?: boolean
  returnByValue?: boolean
  userGesture?: boolean
  uniqueContextId?: string
  contextId?: number
}

/**
 * A script that throws does not reject the call. DevToolsPipe rejects on protocol errors, so a
 * caller has to look at exceptionDetails.
 */
interface Evaluated {
  result: RemoteObject
  exceptionDetails?: { text: string; exception?: { description?: string } }
}

/**
 * A string or boolean, or whatever was asked for with returnByValue, comes in value. Other objects
 * come as objectId, a handle that Runtime.getProperties and DOM.getFileInfo accept. For undefined
 * neither is there.
 */
export interface RemoteObject {
  value?: unknown
  objectId?: string
}
