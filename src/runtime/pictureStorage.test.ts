import { expect, it } from 'vitest'
import { removePictureFromRecord } from './pictureStorage.ts'

it.each([
  ['a document',
    { forms: { sale: { imgArr: ['a.png', 'lost.png'], Remarks: 'x' } } },
    { forms: { sale: { imgArr: ['a.png'], Remarks: 'x' } } }],
  ['a payment account',
    { item: { QRCode: 'lost.png', Account: null } },
    { item: { QRCode: '', Account: null } }],
  ['a copied product',
    { goods: { ProductPic: 'a.png', ImageList: 'a.png;lost.png;b.png', pictures: [] } },
    { goods: { ProductPic: 'a.png', ImageList: 'a.png;b.png', pictures: [] } }],
])('a picture that the server no longer has is removed from the open page of %s, and nothing else is', (_name, page, left) => {
  removePictureFromRecord(page, 'lost.png')
  expect(page).toEqual(left)
})
