import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { withSettings } from '#server/serving/web.ts'

test.each(['index.html', 'checkOrder.html'])('%s reads the settings as they were given, and none of them ends its script', file => {
  const settings = { CompanyName: '</script><script>alert(1)</script> $& \\' }
  const page = withSettings(readFileSync(file, 'utf8'), settings)
  expect(JSON.parse(/<script id="settings"[^>]*>(.*?)<\/script>/.exec(page)?.[1] ?? '')).toEqual(settings)
})
