import { AsyncLocalStorage } from 'node:async_hooks'

/**
 * Runs a function in the asynchronous context in which this module was loaded, which is none. Whatever
 * outlives a call (the browser's pipe, a signal handler, a timer) is created through it: its events would
 * otherwise enter the application in the context of whoever happened to open the first window.
 */
export const inFreshContext = AsyncLocalStorage.snapshot()
