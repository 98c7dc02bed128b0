import DOMPurify from 'dompurify'

const signs: Partial<Record<string, string>> = { lt: '<', gt: '>', nbsp: ' ', amp: '&', quot: '"' }

// A link opens beside the app, not in its place.
DOMPurify.addHook('afterSanitizeAttributes', element => {
  if (element.hasAttribute('href')) element.setAttribute('target', '_blank')
})

/** Other people write notices: what could run, ask for a password or cover the app is taken out. */
const clean = (html: string) => DOMPurify.sanitize(html, {
  FORBID_TAGS: ['u', 'style', 'form', 'input', 'textarea', 'select', 'button'],
  FORBID_ATTR: ['id', 'class', 'name'],
})

/** The body of a store's notice travels with its signs written as entities. */
export const storeNoticeBody = (context: string) =>
  clean(context.replace(/&(lt|gt|nbsp|amp|quot);/gi, (entity, name: string) => signs[name.toLowerCase()] ?? entity))

/** In the service's notices the hard blanks indent paragraphs. */
export const systemNoticeBody = (content: string) =>
  storeNoticeBody(content.replaceAll('&nbsp;', '<span style="margin-left: 4px"></span>'))
