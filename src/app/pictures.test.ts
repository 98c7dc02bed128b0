/*
 * Checks that an upload keeps the pictures that succeeded when another one fails, with the
 * server's replies queued in advance.
 */
import { expect, test, vi } from 'vitest'
import { uploadPictures } from '#src/app/pictures.ts'
import { uploadFile } from '#src/datas/http.ts'
import { device } from '#src/device/device.ts'

vi.mock('#src/datas/http.ts', () => ({ uploadFile: vi.fn() }))
vi.mock('#src/runtime/dialogs.ts', () => ({}))

test('if the server refuses one picture, the upload returns the reason, and the next attempt uploads only this one', async () => {
  device.pictures.read = async () => new Blob()
  const tooMany = { ret: -1, Msg: '今天上传的图片太多了，请明天再试' }
  // The first attempt takes two replies, the second only one, since a path that contains
  // "uploadfile" isn't sent again. Sending the first picture twice would use up the reply meant
  // for "data:2".
  vi.mocked(uploadFile)
    .mockResolvedValueOnce({ ret: 200, Data: 'uploadfile/1.png' })
    .mockResolvedValueOnce(tooMany)
    .mockResolvedValueOnce({ ret: 200, Data: 'uploadfile/2.png' })
  const form = { imgArr: ['data:1', 'data:2'] }
  expect(await uploadPictures(form, 'document')).toEqual(tooMany)
  expect(form.imgArr).toEqual(['uploadfile/1.png', 'data:2'])
  expect(await uploadPictures(form, 'document')).toBeUndefined()
  expect(form.imgArr).toEqual(['uploadfile/1.png', 'uploadfile/2.png'])
})
