/** The legal documents by the type in the URL. */
const documents: Record<string, { title: string; address: string }> = {
  user_agreement: {
    title: '用户协议',
    address: import.meta.env.VITE_USER_AGREEMENT_URL || '/legal/user-agreement.html',
  },
  privacy_policy: {
    title: '隐私政策',
    address: import.meta.env.VITE_PRIVACY_POLICY_URL || '/legal/privacy-policy.html',
  },
}

export function findDocument(type: string | undefined) {
  return type && Object.hasOwn(documents, type) ? documents[type] : undefined
}
