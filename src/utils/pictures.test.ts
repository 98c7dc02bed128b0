import { expect, test } from 'vitest'
import { imageUtil } from './pictures.ts'

test.each([
  [1000, 500, 375, 187.5],
  [500, 2000, 166.75, 667],
])('a picture of %i × %i pixels is scaled to %d × %d to fit into a window of 375 × 667', (naturalWidth, naturalHeight, imageWidth, imageHeight) => {
  expect(imageUtil({ naturalWidth, naturalHeight }, { innerWidth: 375, innerHeight: 667 })).toEqual({ imageWidth, imageHeight })
})
