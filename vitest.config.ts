import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

const e2e = {
  globalSetup: 'tests/setup.ts',
  // Each test file starts its own browser, so only a few can run at the same time.
  maxWorkers: 4,
}

export default defineConfig({
  plugins: [vue()],
  test: {
    // Long enough for a slow machine that is busy with something else.
    testTimeout: 60_000,
    // Some hooks build the app.
    hookTimeout: 300_000,
    expect: { poll: { timeout: 15_000 } },
    // Prints only the tests that fail, and the number of tests.
    reporters: 'minimal',
    projects: [
      {
        extends: true,
        test: {
          name: 'unit', include: ['{src,server,model,scripts}/**/*.test.ts'], environment: 'node',
          // Hides the system's time zones, so that only Node knows the zone's name, as on Windows.
          env: { TZ: 'Asia/Shanghai', TZDIR: '/nowhere' },
          // A test fails if it prints something unexpectedly. This is checked where the output leaves the process, so Vitest
          // must not intercept it.
          setupFiles: 'scripts/quietTests.ts',
          disableConsoleIntercept: true,
        },
      },
      {
        extends: true,
        test: { ...e2e, name: 'e2e', include: ['tests/**/*.e2e.ts'] },
      },
      // Repeats some tests in an older browser, also because its taps move the focus out of a text field, unlike those of
      // iPhones. If CHROMIUM selects a browser, and with Edge on Windows, all tests run only in that one.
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
