import { z } from 'zod'
import { done } from '#server/requests/answers.ts'
import type { Domain } from '#server/requests/domain.ts'
import { post } from '#server/requests/http.ts'
import { pictureTable, takePicture } from '#server/uploads/pictures.ts'

const form = { file: true, waits: true, storeless: true } as const

export const uploads: Domain = {
  tables: pictureTable,
  routes: [
    post('/upload/image/:kind', z.string(), async (call, arrived) =>
      done(await takePicture(call, arrived, call.params.kind === '0')), form),
    post('/upload/file/:kind', z.string(), async (call, arrived) =>
      done(await takePicture(call, arrived, false)), form),
  ],
}
