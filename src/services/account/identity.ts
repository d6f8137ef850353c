import type { DeletionProof, UserProfile } from '@/api/account'

/** The phone number or e-mail address that receives codes; "" for users who only sign in through WeChat or Apple. */
export const codeReceiver = ({ phone, email }: UserProfile): string => phone || email || ''

/** Masks an identity, e.g. "138****8000" or "som***@example.com". */
export function maskIdentity(identity: string): string {
  const at = identity.indexOf('@')
  if (at >= 0) return `${identity.slice(0, Math.min(3, at))}***${identity.slice(at)}`
  return identity.replace(/(\d{3})\d{4}(\d{4})/, '$1****$2')
}

/** How the user must confirm the deletion of the account. */
export function deletionProof(profile: UserProfile): DeletionProof {
  if (profile.has_password) return 'password'
  return codeReceiver(profile) ? 'code' : 'none'
}

export const deletionReasons = [
  { value: 'trial_only', label: '只是试用看看，暂时用不上' },
  { value: 'data_entry', label: '数据录入太麻烦（要填份额、成本这些）' },
  { value: 'feature_gap', label: '功能不符合预期 / 缺我想要的功能' },
  { value: 'duplicate_account', label: '有重复账号，想清理一下（换号、多设备）' },
  { value: 'privacy', label: '担心隐私或数据安全' },
  { value: 'bug', label: '使用中遇到问题（卡顿、闪退、数据不对）' },
  { value: 'other', label: '其他' },
]
