import { build, type InlineConfig } from 'vite'

/** Builds as for people: what is built under the tests' own NODE_ENV is another program, with Vue's hints for developers in it. */
export const buildForPeople = async (config: InlineConfig) => {
  const { NODE_ENV } = process.env
  process.env.NODE_ENV = 'production'
  try {
    return await build({ cacheDir: '.cache/roads/vite', ...config })
  } finally {
    process.env.NODE_ENV = NODE_ENV
  }
}
