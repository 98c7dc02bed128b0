import DOMPurify from 'dompurify'
import { isUrl } from '#src/runtime/routes.ts'

const characterByEntity: Partial<Record<string, string>> = { lt: '<', gt: '>', nbsp: ' ', amp: '&', quot: '"' }

// In notices, a link to a page of the app begins with `xcx://`. It becomes a link that the app understands.
DOMPurify.addHook('beforeSanitizeAttributes', element => {
  const route = element instanceof HTMLAnchorElement && /^xcx:\/+(.+)/.exec(element.getAttribute('href') ?? '')?.[1]
  if (route && isUrl(`/${route}`)) element.setAttribute('href', `#/${route}`)
})

// A link that leads out of the app opens in a new tab, so that the app stays open. Its site (`data-to`) is shown after it.
DOMPurify.addHook('afterSanitizeAttributes', element => {
  if (!(element instanceof HTMLAnchorElement) || !element.href || element.getAttribute('href')?.startsWith('#/')) return
  element.removeAttribute('style')
  element.target = '_blank'
  element.rel = 'noopener noreferrer'
  element.dataset.to = element.host || element.href
})

/** Allows only what formatted text, links and pictures need. */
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

/**
 * Turns a notice into safe HTML. Other people write notices, and their tags often arrive as `&lt;p&gt;`: these are restored,
 * then everything but formatted text, links and pictures is removed.
 */
export const sanitizeNoticeHtml = (text: string) =>
  DOMPurify.sanitize(text.replace(/&(lt|gt|nbsp|amp|quot);/gi, (entity, name: string) => characterByEntity[name.toLowerCase()] ?? entity), sanitizeOptions)
