import { z } from 'zod'
import type { Domain } from '#server/domain.ts'
import { done, post, refuse } from '#server/http.ts'
import { keepPicture, pictureKind } from '#server/uploads/files.ts'

const takePicture = (path: string) => post(path, z.instanceof(Uint8Array), async ({ services, now }, content) =>
  done(await keepPicture(services.uploads, pictureKind(content) ?? refuse('请选择图片文件'), content, now)), { file: true, waits: true, storeless: true })

export const uploads: Domain = {
  routes: [takePicture('/upload/image/:kind'), takePicture('/upload/file/:kind')],
}
