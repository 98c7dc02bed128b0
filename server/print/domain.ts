/*
 * Converts printouts and bar codes to bytes for receipt printers, and adds the routes for receipt
 * templates. The conversions store nothing: each passes its body to the functions for printer
 * bytes and replies with base64, since JSON can't hold raw bytes.
 */
import { z } from 'zod'
import { createBarCodeCommand, splitPrintoutIntoPieces, encodeForPrinter, removeExtraLeadingSpaces } from '#server/print/printerBytes.ts'
import { printTables, templateRoutes } from '#server/print/templates.ts'
import { everyone } from '#server/requests/access.ts'
import { done, refuse } from '#server/requests/replies.ts'
import type { Domain } from '#server/requests/domain.ts'
import { int, text } from '#server/requests/fields.ts'
import { post } from '#server/requests/http.ts'

export const print: Domain = {
  tables: printTables,
  routes: [
    ...templateRoutes,

    post('/StringToUnicode', z.string(), (_, printout) => done(encodeForPrinter(printout).toString('base64')), { everyone: true, rawText: true }),

    post('/stringtonnicodelist', z.string(), (_, printout) =>
      done(splitPrintoutIntoPieces(encodeForPrinter(removeExtraLeadingSpaces(printout))).map(piece => piece.toString('base64'))), { everyone: true, rawText: true }),

    post(
      '/stringcodebar/nleft/unicode',
      z.object({ str: text, nWidthX: int, nHeight: int, nLeft: int, nHriFontType: int, nHriFontPosition: int }),
      (_, body) => {
        // Sizes needn't be in range here, since `createBarCodeCommand` limits them: a height of
        // 300 becomes 255.
        const bytes = createBarCodeCommand({
          code: body.str.trim(),
          width: body.nWidthX,
          height: body.nHeight,
          left: body.nLeft,
          captionFont: body.nHriFontType,
          captionPlace: body.nHriFontPosition,
        })
        // A code that can't be encoded or is too wide gives undefined, which becomes a refusal
        // instead of an empty command.
        return done((bytes ?? refuse('该条形码无法打印')).toString('base64'))
      },
      everyone,
    ),
  ],
}
