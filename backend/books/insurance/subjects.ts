import type { InsuranceSubject, PolicySubject, SubjectType } from '../../../src/api/insurance'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readText, type Body } from '../../input/body'

const types: SubjectType[] = ['person', 'vehicle', 'property', 'other']

function readName(body: Body): string {
  const name = readText(body.name, '名称', 64).trim()
  return name || fail(422, '请输入名称或昵称')
}

const requireSubject = (account: Account, id: string): PolicySubject =>
  account.get('insured', id) ?? fail(404, '被保对象不存在或已删除')

function subjectRecord(account: Account, subject: PolicySubject): InsuranceSubject {
  const policies = account.list('policies').filter(({ subject_ids }) => subject_ids.includes(subject.id))
  return { ...subject, policy_count: policies.length }
}

/** Newest first. */
export const subjectRecords = (account: Account): InsuranceSubject[] =>
  account
    .list('insured')
    .reverse()
    .map((subject) => subjectRecord(account, subject))

export function addSubject(account: Account, body: Body): InsuranceSubject {
  const subject = {
    id: account.newId(),
    name: readName(body),
    subject_type: oneOf(body.subject_type ?? 'person', types, '类型'),
  }
  account.put('insured', subject.id, subject)
  return subjectRecord(account, subject)
}

export function renameSubject(account: Account, id: string, body: Body): InsuranceSubject {
  const subject = { ...requireSubject(account, id), name: readName(body) }
  account.put('insured', id, subject)
  return subjectRecord(account, subject)
}

/** Also removes the person from all policies. */
export function removeSubject(account: Account, id: string): void {
  requireSubject(account, id)
  for (const policy of account.list('policies')) {
    if (!policy.subject_ids.includes(id)) continue
    const subject_ids = policy.subject_ids.filter((each) => each !== id)
    account.put('policies', policy.id, { ...policy, subject_ids })
  }
  account.remove('insured', id)
}
