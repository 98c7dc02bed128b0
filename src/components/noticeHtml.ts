import DOMPurify from 'dompurify'
import { isUrl } from '#src/runtime/routes.ts'

const characterByEntity: Partial<Record<string, string>> = { lt: '<', gt: '>', nbsp: ' ', amp: '&', quot: '"' }

// Notices name a page of the app by `xcx://` and its route.
DOMPurify.addHook('beforeSanitizeAttributes', element => {
  const route = element instanceof HTMLAnchorElement && /^xcx:\/+(.+)/.exec(element.getAttribute('href') ?? '')?.[1]
  if (route && isUrl(`/${route}`)) element.setAttribute('href', `#/${route}`)
})

// Any other link opens beside the app, not in its place, and shows where it leads.
DOMPurify.addHook('afterSanitizeAttributes', element => {
  if (!(element instanceof HTMLAnchorElement) || !element.href || element.getAttribute('href')?.startsWith('#/')) return
  element.removeAttribute('style')
  element.target = '_blank'
  element.rel = 'noopener noreferrer'
  element.dataset.to = element.host || element.href
})

/** What a text is made of. */
const sanitizeOptions = {
  ALLOWED_TAGS: [
    'p', 'div', 'section', 'article', 'span', 'font', 'br', 'hr', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6',
    'b', 'strong', 'i', 'em', 's', 'del', 'small', 'sub', 'sup', 'center', 'blockquote', 'pre', 'code', 'ul', 'ol', 'li',
    'table', 'caption', 'colgroup', 'col', 'thead', 'tbody', 'tfoot', 'tr', 'th', 'td', 'figure', 'figcaption', 'img', 'a',
  ],
  ALLOWED_ATTR: ['href', 'src', 'alt', 'style', 'align', 'color', 'width', 'height', 'colspan', 'rowspan'],
  ALLOW_ARIA_ATTR: false,
  ALLOW_DATA_ATTR: false,
}

/** Other people write notices, often with their signs as entities: what isn't text or picture is taken out. */
export const noticeHtml = (text: string) =>
  DOMPurify.sanitize(text.replace(/&(lt|gt|nbsp|amp|quot);/gi, (entity, name: string) => characterByEntity[name.toLowerCase()] ?? entity), sanitizeOptions)
