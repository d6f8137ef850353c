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

/** Feedback from users to the operators, and the conversation about it. */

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
/** The progress of a feedback, set by the operators. */
export type FeedbackStatus = (typeof feedbackStatuses)[number]

export interface FeedbackSubmission {
  type: FeedbackType
  content: string
  contact?: string
  /** The keys of uploaded pictures, at most three. */
  images?: string[]
  /** Details of the phone and the app; null if unknown. */
  device_info?: object | null
}

export interface FeedbackReply {
  id: string
  sender_type: 'user' | 'admin'
  /** May contain links from operators: "[label](https://…)". */
  content: string
  create_time: string
}

/** A feedback as its author sees it. */
export interface FeedbackThread {
  id: string
  type: FeedbackType
  content: string
  contact: string
  status: FeedbackStatus
  create_time: string
  /** The URLs of the pictures. */
  images: string[]
  device_info: object | string | null
  /** Oldest first. */
  replies: FeedbackReply[]
}

/** A row in the user's list of feedback. */
export interface FeedbackListItem extends Pick<FeedbackThread, 'id' | 'type' | 'content' | 'create_time'> {
  /** The latest reply of an operator. */
  reply?: string
}

/** A feedback as operators see it. */
export interface OperatorThread extends FeedbackThread {
  user_id: string
  admin_remark: string
  /** Who wrote the latest reply; null if there is none. */
  last_reply_type: FeedbackReply['sender_type'] | null
  /** The state of the mail that notifies the operators. */
  mail_status: 'pending' | 'sent' | 'failed' | 'partial'
  retry_count: number
}

export type OperatorListItem = Pick<
  OperatorThread,
  'id' | 'type' | 'status' | 'last_reply_type' | 'content' | 'user_id' | 'create_time' | 'admin_remark'
>

export interface FeedbackAdminStats {
  total?: number
  /** Feedback that waits for an operator: unread, or with a new reply of its author. */
  need_handle?: number
  pending?: number
  processing?: number
  processed?: number
  user_replied?: number
}

/** Allows uploading one picture: the target URL, its form fields, and the picture's key. */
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
/** All feedback of the user, newest first. */
export const getFeedbackList = get('/feedback/', list<FeedbackListItem>('items'))
export const getFeedbackDetail = get(
  '/feedback/:id',
  record<FeedbackThread>('id', { images: [], replies: [] }),
)
export const replyFeedback = post(
  '/feedback/:id/reply',
  enveloped(noContent),
  queryParams<{ content: string }>(),
)

/** The endpoints below are for operators only. */
export const getFeedbackAdminStats = get('/feedback/admin/stats', enveloped(record<FeedbackAdminStats>()))
export const getAdminFeedbackList = get(
  '/feedback/admin/list',
  enveloped(record<{ items: OperatorListItem[]; total: number }>('items', { items: [] })),
  queryParams<{
    page: number
    size: number
    type?: FeedbackType
    status?: FeedbackStatus
    last_reply_type?: 'user'
  }>(),
)
export const getAdminFeedbackDetail = get(
  '/feedback/admin/:id',
  enveloped(record<OperatorThread>('id', { images: [], replies: [] })),
)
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
