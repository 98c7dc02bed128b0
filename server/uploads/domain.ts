import { z } from 'zod'
import { done } from '#server/requests/replies.ts'
import type { Domain } from '#server/requests/domain.ts'
import { post } from '#server/requests/http.ts'
import { pictureTable, savePicture } from '#server/uploads/pictures.ts'

const uploadOptions = { takesFile: true, isAsync: true, storeless: true } as const

export const uploads: Domain = {
  tables: pictureTable,
  routes: [
    post('/upload/image/:kind', z.string(), async (call, arrived) =>
      done(await savePicture(call, arrived, call.params.kind === '0')), uploadOptions),
    post('/upload/file/:kind', z.string(), async (call, arrived) =>
      done(await savePicture(call, arrived, false)), uploadOptions),
  ],
}
