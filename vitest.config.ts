import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

const e2e = {
  globalSetup: 'tests/setup.ts',
  // Each test file has a browser of its own.
  maxWorkers: 4,
}

export default defineConfig({
  plugins: [vue()],
  test: {
    // Long enough for a slow machine that is busy with something else.
    testTimeout: 60_000,
    // Some build the app anew.
    hookTimeout: 300_000,
    expect: { poll: { timeout: 15_000 } },
    // Says what fails, and how many tests there were.
    reporters: 'minimal',
    projects: [
      {
        extends: true,
        test: {
          name: 'unit', include: ['{src,server,model,scripts}/**/*.test.ts'], environment: 'node',
          // As on Windows, only Node knows the zone by its name.
          env: { TZ: 'Asia/Shanghai', TZDIR: '/nowhere' },
          // Whatever a test prints and doesn't expect makes it fail: it is heard where it leaves the process.
          setupFiles: 'scripts/quietTests.ts',
          disableConsoleIntercept: true,
        },
      },
      {
        extends: true,
        test: { ...e2e, name: 'e2e', include: ['tests/**/*.e2e.ts'] },
      },
      // What older browsers do otherwise, and taps that take the cursor out of its field.
      // Where CHROMIUM names a browser, that one alone is driven, as Edge is on Windows.
      ...process.env.CHROMIUM || process.platform === 'win32' ? [] : [{
        extends: true as const,
        test: {
          ...e2e,
          name: 'older',
          include: ['tests/{largeText,everyPage,numberFields,navigation,pickers,typing}.e2e.ts'],
          env: { CHROMIUM: 'older' },
        },
      }],
    ],
  },
})
