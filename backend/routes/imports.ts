import {
  confirmEAccountImport,
  confirmVisionImport,
  exportData,
  getExportDownload,
  getExportFile,
  getImportRecord,
  getImportRecords,
  getStatementPrompt,
  getVisionAssetPrice,
  parseEAccountFile,
  parseHoldingPictures,
  parseStatement,
  parseTradePictures,
} from '../../src/api/imports'
import { readTradePictures } from '../books/bulk/pictureTrades'
import { readStatement } from '../books/bulk/statement'
import { parseEAccount, readFileBody } from '../books/imports/eAccount'
import { exportRecord, requireExport } from '../books/imports/exportFiles'
import { deliverExport, exportSheets } from '../books/imports/exports'
import { confirmImport, importRecord } from '../books/imports/importRecords'
import { readHoldingPictures } from '../books/imports/pictureHoldings'
import { signedQuery } from '../files/signedUrls'
import { textsOfUploads } from '../files/uploads'
import { serve, serveAfter } from '../http/serve'
import { fail } from '../input/apiError'
import { newestPrice } from '../market/prices'
import { readSheets, writeSheets } from '../spreadsheets/workbooks'

export const imports = [
  serveAfter(
    parseTradePictures,
    ({ account, body }, context) => textsOfUploads(account, body.image_keys, context),
    ({ account, body, prepared }) => readTradePictures(account, body, prepared),
  ),
  // No prompt for AI assistants is configured here, so the app uses its own.
  serve(getStatementPrompt, () => ({ from_config: false })),
  serve(parseStatement, ({ account, body }) => readStatement(account, body)),

  serveAfter(
    parseEAccountFile,
    ({ body }) => readSheets(readFileBody(body)),
    ({ account, body, prepared }) => parseEAccount(account, body, prepared),
  ),
  serve(confirmEAccountImport, ({ account, body }) => confirmImport(account, body)),
  serveAfter(
    parseHoldingPictures,
    async ({ account, body }, context) => {
      const startTime = performance.now()
      const texts = await textsOfUploads(account, body.image_keys, context)
      return { texts, duration: Math.round(performance.now() - startTime) }
    },
    ({ account, body, prepared: { texts, duration } }) => readHoldingPictures(account, body, texts, duration),
  ),
  serve(confirmVisionImport, ({ account, body }) => confirmImport(account, body)),
  serve(getVisionAssetPrice, ({ account, system_asset_id }) => {
    const instrument = account.book.instrument(system_asset_id ?? '') ?? fail(404, '资产目录里没有这项资产')
    const { price, date } = newestPrice(instrument, account.today)
    return { price, price_date: date }
  }),
  serve(getImportRecords, ({ account }) => account.list('import_records').reverse().map(importRecord)),
  serve(getImportRecord, ({ account, id }) =>
    importRecord(account.get('import_records', id) ?? fail(404, '导入记录不存在')),
  ),

  serveAfter(
    exportData,
    ({ account, body }) => writeSheets(exportSheets(account, body)),
    ({ account, body, prepared }, { sendMail }) => deliverExport(account, body, prepared, sendMail),
  ),
  serve(getExportFile, ({ account, id }) => exportRecord(requireExport(account, id))),
  serve(getExportDownload, ({ account, id }, { origin }) => {
    const query = signedQuery(requireExport(account, id), account.clock.now().getTime())
    return { url: `${origin}/api/v1/export/files/${id}/file?${query}` }
  }),
]
