import {
  enveloped,
  get,
  jsonBody,
  list,
  noContent,
  patch,
  post,
  postQuery,
  queryParams,
  record,
} from './endpoint'

/** What users tell the operators, and the conversation that follows. */

export const feedbackTypes = [
  'suggestion',
  'bug',
  'correction',
  'other',
  'asset_apply',
  'index_apply',
  'price_issue',
  'ocr_issue',
  'asset_attribute_issue',
] as const
export type FeedbackType = (typeof feedbackTypes)[number]

export const feedbackStatuses = ['pending', 'processing', 'processed', 'ignored'] as const
/** Set by the operators. */
export type FeedbackStatus = (typeof feedbackStatuses)[number]

export interface FeedbackSubmission {
  type: FeedbackType
  content: string
  contact?: string
  /** Keys of pictures that were uploaded, at most three. */
  images?: string[]
  /** The phone and the app that it came from; null when the phone doesn't tell. */
  device_info?: object | null
}

export interface FeedbackReply {
  id: string
  sender_type: 'user' | 'admin'
  /** Operators may write links into it: "[label](https://…)". */
  content: string
  create_time: string
}

/** One feedback as its user sees it. */
export interface FeedbackThread {
  id: string
  type: FeedbackType
  content: string
  contact: string
  status: FeedbackStatus
  create_time: string
  /** Addresses of the pictures. */
  images: string[]
  device_info: object | string | null
  /** Oldest first. */
  replies: FeedbackReply[]
}

/** A line of the user's own list. */
export interface FeedbackListItem extends Pick<FeedbackThread, 'id' | 'type' | 'content' | 'create_time'> {
  /** What the operators answered last. */
  reply?: string
}

/** The same feedback as the operators see it. */
export interface OperatorThread extends FeedbackThread {
  user_id: string
  admin_remark: string
  /** Who wrote last; null as long as nobody replied. */
  last_reply_type: FeedbackReply['sender_type'] | null
  /** Of the mail that tells the operators about it. */
  mail_status: 'pending' | 'sent' | 'failed' | 'partial'
  retry_count: number
}

export type OperatorListItem = Pick<
  OperatorThread,
  'id' | 'type' | 'status' | 'last_reply_type' | 'content' | 'user_id' | 'create_time' | 'admin_remark'
>

export interface FeedbackAdminStats {
  total: number
  /** That wait for an operator: nobody has looked at them, or their user wrote again before they were closed. */
  need_handle: number
  pending: number
  processing: number
  processed: number
  user_replied: number
}

/** The right to upload one picture: where it goes, with which form fields, and the key that names it afterwards. */
export interface UploadTicket {
  key: string
  upload_url: string
  form_data: Record<string, string>
}

export const sendFeedback = post('/feedback/', noContent, jsonBody<FeedbackSubmission>())
export const getFeedbackUpload = postQuery(
  '/feedback/cos-upload-token',
  record<UploadTicket>('upload_url'),
  queryParams<{ file_ext: string }>(),
)
/** All of the user's, newest first. */
export const getFeedbackList = get('/feedback/', list<FeedbackListItem>('items'))
export const getFeedbackDetail = get('/feedback/:id', record<FeedbackThread>('id'))
export const replyFeedback = post(
  '/feedback/:id/reply',
  enveloped(noContent),
  queryParams<{ content: string }>(),
)

/** For operators alone. */
export const getFeedbackAdminStats = get(
  '/feedback/admin/stats',
  enveloped(record<FeedbackAdminStats>('total')),
)
export const getAdminFeedbackList = get(
  '/feedback/admin/list',
  enveloped(record<{ items: OperatorListItem[]; total: number }>('items')),
  queryParams<{
    page: number
    size: number
    type?: FeedbackType
    status?: FeedbackStatus
    last_reply_type?: 'user'
  }>(),
)
export const getAdminFeedbackDetail = get('/feedback/admin/:id', enveloped(record<OperatorThread>('id')))
export const updateFeedbackStatus = patch(
  '/feedback/admin/:id/status',
  enveloped(noContent),
  queryParams<{ status: FeedbackStatus; admin_remark?: string }>(),
)
export const replyAdminFeedback = post(
  '/feedback/admin/:id/reply',
  enveloped(noContent),
  queryParams<{ reply: string }>(),
)
