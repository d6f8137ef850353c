import { getStatementPrompt, parseStatement, parseTradePictures } from '../../src/records/imports'
import { readTradePictures } from '../books/bulk/pictureTrades'
import { readStatement } from '../books/bulk/statement'
import { serve } from '../serve'

export const imports = [
  serve(parseTradePictures, ({ account, body }) => readTradePictures(account, body)),
  // The app's own prompt is as good as any.
  serve(getStatementPrompt, () => ({ from_config: false })),
  serve(parseStatement, ({ account, body }) => readStatement(account, body)),
]
