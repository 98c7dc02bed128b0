import { globSync, readFileSync, writeFileSync } from 'node:fs'
import { NodeTypes, type ExpressionNode, type TemplateChildNode } from '@vue/compiler-dom'
import ts from 'typescript'
import { parse } from 'vue/compiler-sfc'
import { languageMap as english } from '#src/static/lang/en_US.ts'
import { languageMap as vietnamese } from '#src/static/lang/vi_VN.ts'
import { languageMap as sentences } from '#src/static/lang/zh_CN.ts'
import { languageMap as traditional } from '#src/static/lang/zh_TW.ts'
import { languageMap as uyghur } from '#src/static/lang/zh_UEY.ts'

interface Text {
  line: number
  text: string
  /** The correct code for a text that isn't translated yet. Texts without this are correct, and the language packs must contain them. */
  correction?: string
}

const chinese = /\p{Script=Han}/u

type Treatment = 'none' | 'lookedUp' | 'asWritten'

const treatmentByFunction: Partial<Record<string, Treatment>> = {
  translateTxt: 'lookedUp', labelTxt: 'lookedUp', detailTxt: 'lookedUp', fillTxt: 'lookedUp', txt: 'lookedUp', translate: 'lookedUp',
  asWritten: 'asWritten',
}

const isText = (node: ts.Node) => ts.isStringLiteralLike(node) || ts.isTemplateHead(node) || ts.isTemplateMiddleOrTemplateTail(node)

/** Texts that are compared, or that name a property, never appear on the screen. */
const isShown = (text: ts.Node) => {
  const { parent } = text
  return !(ts.isBinaryExpression(parent) && ts.tokenToString(parent.operatorToken.kind)?.endsWith('==')
    || ts.isCaseClause(parent)
    || ts.isPropertyAssignment(parent) && parent.name === text
    || ts.isElementAccessExpression(parent))
}

const isPartOfText = ({ parent }: ts.Node) => ts.isTemplateExpression(parent)
  || ts.isTemplateSpan(parent)
  || ts.isBinaryExpression(parent) && parent.operatorToken.kind === ts.SyntaxKind.PlusToken

/** The Chinese texts of a script or of an expression, each with its offset. */
const findScriptTexts = (script: string, initialTreatment: Treatment = 'none') => {
  const found: { offset: number, text: string, correction?: string }[] = []
  const visit = (node: ts.Node, treatment: Treatment) => {
    if (ts.isTypeNode(node)) return
    if (isText(node) && treatment !== 'asWritten' && chinese.test(node.text) && isShown(node)) {
      const correction = treatment === 'none'
        ? `translateTxt('${node.text}')`
        : isPartOfText(node) ? 'look each piece up by itself, then join them' : undefined
      found.push({ offset: node.getStart(), text: node.text, correction })
    }
    const treatmentOfCall = ts.isCallExpression(node) && ts.isIdentifier(node.expression)
      ? treatmentByFunction[node.expression.text]
      : undefined
    const treatmentInside = treatmentOfCall ?? (ts.isFunctionLike(node) && treatment === 'lookedUp' ? 'none' : treatment)
    ts.forEachChild(node, child => visit(child, treatmentInside))
  }
  visit(ts.createSourceFile('script.ts', script, ts.ScriptTarget.Latest, true), initialTreatment)
  return found
}

/** The Chinese texts of a template, except those under an element with a Chinese `lang`, which are never translated. */
const findTemplateTexts = (nodes: TemplateChildNode[]): ReturnType<typeof findScriptTexts> => nodes.flatMap(node => {
  const expression = (part?: ExpressionNode) => part?.type === NodeTypes.SIMPLE_EXPRESSION && chinese.test(part.content)
    ? findScriptTexts(`(${part.content}`).map(text => ({ ...text, offset: part.loc.start.offset + text.offset - 1 }))
    : []
  if (node.type === NodeTypes.INTERPOLATION) return expression(node.content)
  if (node.type === NodeTypes.TEXT && chinese.test(node.content)) {
    const text = node.content.trim()
    return [{ offset: node.loc.start.offset + node.loc.source.search(/\S/), text, correction: `{{ translateTxt('${text}') }}` }]
  }
  if (node.type !== NodeTypes.ELEMENT) return []
  const isChinese = node.props.some(prop =>
    prop.type === NodeTypes.ATTRIBUTE && prop.name === 'lang' && prop.value?.content.startsWith('zh'))
  if (isChinese) return []
  const inProps = node.props.flatMap(prop => {
    if (prop.type === NodeTypes.DIRECTIVE) return expression(prop.exp)
    const text = prop.value?.content ?? ''
    return chinese.test(text) ? [{ offset: prop.loc.start.offset, text, correction: `:${prop.name}="translateTxt('${text}')"` }] : []
  })
  return [...inProps, ...findTemplateTexts(node.children)]
})

const findComponentTexts = (source: string) => {
  const { template, script, scriptSetup } = parse(source, { sourceMap: false }).descriptor
  const inScripts = [script, scriptSetup].flatMap(block => block
    ? findScriptTexts(block.content).map(text => ({ ...text, offset: block.loc.start.offset + text.offset }))
    : [])
  return [...inScripts, ...findTemplateTexts(template?.ast?.children ?? [])]
}

/**
 * The texts of `model`, which app and server share. Pages translate them, except for those that are joined from parts, such
 * as messages.
 */
const findModelTexts = (source: string) => findScriptTexts(source, 'lookedUp').filter(({ correction }) => !correction)

/** The reasons with which the server refuses requests. Phones translate these, but no other text of the server. */
const findRefusalTexts = (script: string) => {
  const found: ReturnType<typeof findScriptTexts> = []
  /** Whether the reason for a refusal is a constant of `model` or comes from a function there. Those texts are checked separately. */
  const isShared = (reason: string) => {
    const source = new RegExp(`const ${reason} = (\\w+)\\(`).exec(script)?.[1] ?? reason
    return new RegExp(`\\b${source}\\b[^}]*\\} from '#model/`).test(script)
  }
  const addReason = (reason: ts.Node | undefined) => {
    if (!reason || ts.isSpreadElement(reason) || ts.isIdentifier(reason) && isShared(reason.text)) return
    const offset = reason.getStart()
    found.push(ts.isStringLiteral(reason)
      ? { offset, text: reason.text }
      : { offset, text: reason.getText(), correction: `refuse('… {} …', -1, value)` })
  }
  const visit = (node: ts.Node) => {
    if (ts.isCallExpression(node) && /^refus(e|al)$/.test(node.expression.getText())) addReason(node.arguments[0])
    if (ts.isPropertyAssignment(node) && node.name.getText() === 'Msg') addReason(node.initializer)
    ts.forEachChild(node, visit)
  }
  visit(ts.createSourceFile('script.ts', script, ts.ScriptTarget.Latest, true))
  return found
}

/** The Chinese texts of a file, in the order of the file. */
export const readTexts = (file: string, source: string): Text[] => {
  if (!chinese.test(source)) return []
  const findTexts = file.endsWith('.vue')
    ? findComponentTexts
    : file.startsWith('model/')
      ? findModelTexts
      : file.startsWith('server/') ? findRefusalTexts : findScriptTexts
  const found = findTexts(source)
  const lineEnds = Array.from(source.matchAll(/\n|$/g), ({ index }) => index)
  return found.map(({ offset, ...text }) => ({ line: lineEnds.findIndex(end => end >= offset) + 1, ...text }))
}

type Pack = Readonly<Record<string, string>>

/** The Chinese texts of the entries whose key is a tag, such as `siml_…`, instead of the text itself. */
const textByTag: Pack = sentences

const packs: Record<string, Pack> = { zh_TW: traditional, en_US: english, vi_VN: vietnamese, zh_UEY: uyghur }

const sortEntries = (pack: Pack) => Object.entries(pack).sort(([a], [b]) => a < b ? -1 : 1)

const quoteText = (text: string) => `'${text.replaceAll('\\', '\\\\').replaceAll("'", "\\'")}'`

const sortPacks = () => {
  for (const [name, pack] of Object.entries(packs)) {
    const lines = sortEntries(pack).map(([key, value]) => `  ${quoteText(key)}: ${quoteText(value)},\n`)
    writeFileSync(`src/static/lang/${name}.ts`, `export const languageMap: Record<string, string> = {\n${lines.join('')}}\n`)
  }
}

/** A message for each text that is missing in a language pack. */
const describeMissingEntries = (keys: Iterable<string>, packs: Readonly<Record<string, Pack>>) => [...keys].flatMap(key => {
  const incompletePacks = Object.keys(packs).filter(name => !packs[name]?.[key])
  return incompletePacks.length ? [`"${key}": no entry in ${incompletePacks.join(', ')}`] : []
})

/** All texts between quotes, and each of their words, because seed data contain lists of names in one text. */
const findQuotedTexts = (source: string) => [/'(?=([^'\n]*)')/g, /"(?=([^"\n]*)")/g, /`(?=([^`\n]*)`)/g]
  .flatMap(quotes => Array.from(source.matchAll(quotes), ([, text = '']) => [text, ...text.split(' ')]).flat())

export const findUnusedEntries = (sources: readonly string[], packs: Readonly<Record<string, Pack>>) => {
  const usedTexts = new Set(sources.flatMap(findQuotedTexts))
  return [...new Set(Object.values(packs).flatMap(pack => Object.keys(pack)))].filter(key => !usedTexts.has(key))
}

/**
 * Checks that every Chinese text of the app is translated by the language packs, or marked as never translated. `--keys`
 * prints the texts that the packs must contain, each with the place of its first use. `--sort` sorts the packs after
 * somebody has added entries.
 */
const checkTexts = () => {
  if (process.argv.includes('--sort')) return sortPacks()
  const files = globSync(
    ['src/**/*.{ts,vue}', 'model/**/*.ts', 'server/**/*.ts', 'scripts/shell.ts'],
    { exclude: ['src/static/lang/**', '**/*.test.ts'] },
  ).map(file => file.replaceAll('\\', '/')).sort()
  const sources = files.map(file => readFileSync(file, 'utf8'))
  const texts = files.flatMap((file, at) => readTexts(file, sources[at] ?? '').map(text => ({ ...text, place: `${file}:${text.line}` })))
  const keys = Map.groupBy(texts.filter(({ correction }) => !correction), ({ text }) => text)
  const faults = texts.filter(({ correction }) => correction).map(({ place, text, correction }) => `${place} "${text}": ${correction}`)
  for (const [key, [first]] of keys) {
    if (key.startsWith('siml_') && !Object.hasOwn(sentences, key)) faults.push(`${first?.place} "${key}": no message stands under this tag`)
  }
  if (!keys.size && files.some(file => file.startsWith('src/pages/'))) faults.push('The pages look no text up at all.')
  const missing = describeMissingEntries(new Set([...keys.keys(), ...Object.keys(sentences)]), packs)
  faults.push(...missing)
  faults.push(...findUnusedEntries(sources, { ...packs, zh_CN: sentences })
    .map(key => `"${key}": nobody shows it any more, take it out of src/static/lang`))
  for (const [name, pack] of Object.entries(packs)) {
    for (const [key, value] of Object.entries(pack)) {
      if (value.split('{}').length !== (textByTag[key] ?? key).split('{}').length) faults.push(`"${key}": another number of {} in ${name}`)
    }
    if (sortEntries(pack).some(([key], at) => key !== Object.keys(pack)[at])) {
      faults.push(`src/static/lang/${name}.ts is not in order: npm run texts -- --sort`)
    }
  }

  if (process.argv.includes('--keys')) for (const [key, [first]] of keys) console.log(`${key}\t${first?.place}`)
  if (!faults.length) return
  console.error(faults.join('\n'))
  if (missing.length) console.error('Entries go anywhere into the packs in src/static/lang: npm run texts -- --sort puts them in their places.')
  if (texts.some(({ correction }) => correction)) console.error('Tables that are looked up later: txt(…). What is printed, drawn or sent for others, and names: asWritten(…), or lang="zh-CN" on their element.')
  process.exitCode = 1
}

if (import.meta.main) checkTexts()
