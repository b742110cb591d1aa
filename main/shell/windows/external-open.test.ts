/*
 * Checks the decision alone, without opening anything; the third column is the normalised address
 * or the reason for the refusal.
 */
import { expect, test } from 'vitest'
import { evaluateExternalOpen, LINK_POLICY } from './external-open.ts'

/**
 * Written with capitals on purpose: the parser lowers the host of an address, so it matches only
 * if the comparison ignores case.
 */
const store = { name: 'store', allowedSchemes: ['https:'], allowedHosts: ['Apps.Example.com'] }

test.each([
  [LINK_POLICY, 'HTTPS://Example.com/a b', 'https://example.com/a%20b'],
  [LINK_POLICY, 'https://user:pw@anywhere.example/', 'https://user:pw@anywhere.example/'],
  [LINK_POLICY, 'file:///etc/passwd', 'scheme_not_allowed'],
  [LINK_POLICY, 'javascript:alert(1)', 'scheme_not_allowed'],
  [LINK_POLICY, 'not a url', 'unparsable_url'],
  [store, 'https://apps.example.com/x', 'https://apps.example.com/x'],
  [store, 'https://me@apps.example.com/x', 'userinfo_not_allowed'],
  [store, 'https://apps.example.com:8443/x', 'host_not_allowed'],
  [store, 'https://apps.example.com.evil.test/', 'host_not_allowed'],
])('%o decides on %s: %s', (policy, url, outcome) => {
  const decision = evaluateExternalOpen(url, policy)
  expect(decision.allowed ? decision.url : decision.reason).toBe(outcome)
})
