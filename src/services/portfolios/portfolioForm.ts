import type { Portfolio, PortfolioPayload } from '@/api/portfolios'
import { numberOrZero } from '@/utils/numberInput'

export type AvatarMode = 'auto' | 'icon' | 'text'

/** The form for a portfolio; numbers are texts as typed. */
export interface PortfolioForm {
  /** Empty for a new portfolio. */
  id: string
  name: string
  description: string
  color: string
  avatarIcon: string
  avatarText: string
  goalAmount: string
  goalCurrency: string
  avatarMode: AvatarMode
}

export const presetColors = [
  ...['#2979ff', '#18bc37', '#e43d33', '#f3a73f', '#722ED1', '#08979C', '#D46B08'],
  ...['#B37FEB', '#36CFC9', '#73D13D', '#FF7875', '#FF9C6E', '#FFD666', '#BAE637'],
]

const currencyLabels: Record<string, string> = {
  CNY: '人民币 CNY',
  USD: '美元 USD',
  HKD: '港币 HKD',
  EUR: '欧元 EUR',
  JPY: '日元 JPY',
  GBP: '英镑 GBP',
  AUD: '澳元 AUD',
  CAD: '加元 CAD',
  SGD: '新加坡元 SGD',
  CHF: '瑞士法郎 CHF',
  MOP: '澳门元 MOP',
}

export interface CurrencyChoice {
  value: string
  label: string
}

const choices = (codes: string): CurrencyChoice[] =>
  codes.split(' ').map((value) => ({ value, label: currencyLabels[value] ?? value }))

/** The currencies for savings goals and the form of a portfolio, in display order. */
export const goalCurrencies = choices('CNY USD HKD EUR JPY GBP AUD CAD SGD CHF MOP')
/** The same currencies as `goalCurrencies`, in the order for assets and a portfolio's own page. */
export const assetCurrencies = choices('CNY USD HKD EUR JPY GBP AUD MOP SGD CAD CHF')

export function newPortfolioForm(random: () => number = Math.random): PortfolioForm {
  return {
    id: '',
    name: '',
    description: '',
    color: presetColors[Math.floor(random() * presetColors.length)] ?? '#2979ff',
    avatarIcon: '',
    avatarText: '',
    goalAmount: '',
    goalCurrency: 'CNY',
    avatarMode: 'auto',
  }
}

export function editPortfolioForm(portfolio: Portfolio): PortfolioForm {
  return {
    id: portfolio.id,
    name: portfolio.name,
    description: portfolio.description ?? '',
    color: portfolio.color || '#0052D9',
    avatarIcon: portfolio.avatar_icon ?? '',
    avatarText: portfolio.avatar_text ?? '',
    goalAmount: portfolio.goal_amount ? Number(portfolio.goal_amount).toFixed(2) : '',
    goalCurrency: portfolio.goal_currency || 'CNY',
    avatarMode: portfolio.avatar_icon ? 'icon' : portfolio.avatar_text ? 'text' : 'auto',
  }
}

/** The avatar's icon or text, depending on the mode. If both are empty, the avatar shows the start of the name. */
export function chosenAvatar(form: PortfolioForm): { icon: string; text: string } {
  return {
    icon: form.avatarMode === 'icon' ? form.avatarIcon.trim() : '',
    text: form.avatarMode === 'text' ? form.avatarText.trim() : '',
  }
}

/** Contains all fields that the form can change, but the goal only if there is one to set or to clear. */
type SentPortfolio = PortfolioPayload &
  Required<Omit<PortfolioPayload, 'goal_amount' | 'goal_currency' | 'goal_clear'>>

/** The request to send, or a message if the form is invalid. */
export function portfolioPayload(form: PortfolioForm): SentPortfolio | { problem: string } {
  if (!form.name.trim()) return { problem: '请输入名称' }
  const goalText = form.goalAmount.trim()
  const goal = numberOrZero(goalText)
  if (goalText && goal <= 0) return { problem: '目标金额需大于 0' }
  const avatar = chosenAvatar(form)
  return {
    name: form.name,
    description: form.description,
    color: form.color,
    avatar_icon: avatar.icon || null,
    avatar_text: avatar.text || null,
    ...(goal > 0 && { goal_amount: goal, goal_currency: form.goalCurrency || 'CNY' }),
    // The backend doesn't accept null for the goal.
    ...(goal <= 0 && form.id && { goal_clear: true }),
  }
}
