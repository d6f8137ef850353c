import {
  createInsurancePolicy,
  createInsuranceSubject,
  createPolicyCashFlow,
  createPolicyCashFlowsBatch,
  deleteInsurancePolicy,
  deleteInsuranceSubject,
  deletePolicyAttachment,
  deletePolicyCashFlow,
  getInsurancePolicies,
  getInsurancePolicy,
  getInsuranceSubjects,
  getInsuranceSummary,
  getPolicyAttachmentDownload,
  getPolicyAttachments,
  getPolicyCashFlows,
  importInsurancePolicies,
  recognizeInsurancePolicies,
  surrenderInsurancePolicy,
  updateInsurancePolicy,
  updateInsuranceSubject,
} from '../../src/api/insurance'
import type { Account } from '../accounts/account'
import { attachmentRecords, removeFile, requireFile } from '../books/insurance/attachments'
import { insuranceSummary, policyList } from '../books/insurance/overview'
import { addPayment, addPremiums, paymentRecords, removePayment } from '../books/insurance/payments'
import {
  addPolicy,
  changePolicy,
  importPolicies,
  removePolicy,
  surrenderPolicy,
} from '../books/insurance/policies'
import { requirePolicy } from '../books/insurance/policyBook'
import { policyRecord } from '../books/insurance/policyRecord'
import { readPolicyTexts } from '../books/insurance/policyTexts'
import { addSubject, removeSubject, renameSubject, subjectRecords } from '../books/insurance/subjects'
import { signedQuery } from '../files/signedUrls'
import { textsOfUploads } from '../files/uploads'
import { serve, serveAfter } from '../http/serve'
import { oneOf } from '../input/body'

const recordById = (account: Account, id: string) => policyRecord(account, requirePolicy(account, id))

export const insurance = [
  serve(getInsuranceSummary, ({ account }) => insuranceSummary(account)),
  serve(getInsurancePolicies, ({ account, view, include_expired }) =>
    policyList(
      account,
      oneOf(view ?? 'all', ['all', 'by_subject', 'by_type'], '视图'),
      String(include_expired) === 'true',
    ),
  ),
  serve(getInsurancePolicy, ({ account, id }) => recordById(account, id)),
  serve(createInsurancePolicy, ({ account, body }) => policyRecord(account, addPolicy(account, body))),
  serve(updateInsurancePolicy, ({ account, id, body }) =>
    policyRecord(account, changePolicy(account, id, body)),
  ),
  serve(deleteInsurancePolicy, ({ account, id }) => removePolicy(account, id)),
  serve(surrenderInsurancePolicy, ({ account, id }) => policyRecord(account, surrenderPolicy(account, id))),
  serve(importInsurancePolicies, ({ account, body }) =>
    importPolicies(account, body).map((policy) => policyRecord(account, policy)),
  ),

  serveAfter(
    recognizeInsurancePolicies,
    ({ account, body }, context) => textsOfUploads(account, body.image_keys, context),
    ({ prepared }) => readPolicyTexts(prepared),
  ),

  serve(getPolicyCashFlows, ({ account, id }) => paymentRecords(account, id)),
  serve(createPolicyCashFlow, ({ account, id, body }) => {
    addPayment(account, id, body)
    return recordById(account, id)
  }),
  serve(createPolicyCashFlowsBatch, ({ account, id, body }) => {
    addPremiums(account, id, body)
    return recordById(account, id)
  }),
  serve(deletePolicyCashFlow, ({ account, id }) => removePayment(account, id)),

  serve(getPolicyAttachments, ({ account, id }) => attachmentRecords(account, id)),
  serve(deletePolicyAttachment, ({ account, id }) => removeFile(account, id)),
  serve(getPolicyAttachmentDownload, ({ account, id }, { origin }) => {
    const query = signedQuery(requireFile(account, id), account.clock.now().getTime())
    return { url: `${origin}/api/v1/insurance/attachments/${id}/file?${query}` }
  }),

  serve(getInsuranceSubjects, ({ account }) => subjectRecords(account)),
  serve(createInsuranceSubject, ({ account, body }) => addSubject(account, body)),
  serve(updateInsuranceSubject, ({ account, id, body }) => renameSubject(account, id, body)),
  serve(deleteInsuranceSubject, ({ account, id }) => removeSubject(account, id)),
]
