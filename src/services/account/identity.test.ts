import { expect, test } from 'vitest'
import { deletionProof, maskIdentity } from './identity'

test.each([
  ['13800138000', '138****8000'],
  ['someone@example.com', 'som***@example.com'],
  ['ab@example.com', 'ab***@example.com'],
  ['', ''],
])('shows "%s" as "%s"', (identity, shown) => expect(maskIdentity(identity)).toBe(shown))

test.each([
  [{ phone: '13800138000', has_password: true }, 'password'],
  [{ email: 'ann@example.com', has_password: false }, 'code'],
  [{ phone: '', email: '', open_id: 'w' }, 'none'],
])('%o confirms a deletion with %s', (profile, proof) =>
  expect(deletionProof({ id: 'a', ...profile })).toBe(proof),
)
