/** The size at which a picture fits into the window as a whole. */
export const imageUtil = (
  { naturalWidth, naturalHeight }: Pick<HTMLImageElement, 'naturalWidth' | 'naturalHeight'>,
  { innerWidth, innerHeight }: Pick<Window, 'innerWidth' | 'innerHeight'> = window,
) => {
  const scale = Math.min(innerWidth / naturalWidth, innerHeight / naturalHeight)
  return { imageWidth: naturalWidth * scale, imageHeight: naturalHeight * scale }
}
