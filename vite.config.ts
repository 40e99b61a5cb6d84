import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { VitePWA } from 'vite-plugin-pwa'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import { programIcons } from './scripts/programIcons.ts'

const hubUrl = `http://localhost:${process.env.HUB_PORT ?? 16161}`

/** The files of the model that finds people in a picture, for the image editor. */
const peopleModel = [
  'selfie_segmentation.js',
  'selfie_segmentation.binarypb',
  'selfie_segmentation.tflite',
  'selfie_segmentation_solution_simd_wasm_bin.js',
  'selfie_segmentation_solution_simd_wasm_bin.wasm',
].map((name) => [`models/people/${name}`, `@mediapipe/selfie_segmentation/${name}`] as const)

export default defineConfig({
  plugins: [
    vue(),
    tailwindcss(),
    programIcons('src', 'hub'),
    contentSecurityPolicy(),
    compileEarly(),
    copyPackageFiles(new Map([...peopleModel, ['web-ifc.wasm', 'web-ifc/web-ifc.wasm']])),
    progressiveWebApp(),
  ],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  build: {
    target: ['chrome111', 'safari16.4'],
    chunkSizeWarningLimit: 3700,
    // Puts the code that every page needs into a few files, because each request costs a slow
    // tablet time.
    rolldownOptions: {
      output: {
        codeSplitting: {
          groups: [
            {
              name: 'vendor',
              test: /rolldown\/runtime|node_modules\/(@?vue|@intlify|pinia|reka-ui|@floating-ui)/,
              priority: 2,
            },
            {
              name: 'frame',
              test: /src\/(App\.vue|ui\/|(core|shell|locales)\/[^/]+$|shell\/notifications\/(use|notificationLook)|devices\/(model\/|widgets\/.*css)|cameras\/use|media\/(audio\/speech|editor\/useImage))/,
              priority: 1,
            },
            { name: 'texts', test: /src\/locales\/(..\/|supplement)/, priority: 2 },
            { name: 'web-ifc', test: /node_modules\/web-ifc/ },
            {
              name: 'tiles',
              test: /src\/devices\/(history\/[vV]alue|(list|widgets)\/(?!.*(Control|Modal|dialog)))/,
              priority: 1,
            },
            {
              name: 'dashboards',
              test: /src\/dashboards\/(?!dialogs|plan|model|charts|solar|cards\/(\w+\/|Device(List|Choice)|MediaPlayer)|.*Config)/,
            },
          ],
        },
      },
    },
  },
  server: {
    proxy: {
      '/api': hubUrl,
      '/pictures': hubUrl,
      '/webhooks': hubUrl,
      '/users': {
        target: hubUrl,
        bypass: (request) => (isPage(request) ? request.url : undefined),
      },
      '/socket.io': { target: hubUrl, ws: true },
    },
  },
  test: {
    environment: 'jsdom',
    include: ['src/**/*.test.ts', 'hub/**/*.test.ts', 'scripts/**/*.test.ts'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 20_000 } },
    setupFiles: 'tests/unitSetup.ts',
  },
})

function isPage(request: { headers: { accept?: string } }) {
  return request.headers.accept?.includes('text/html') ?? false
}

/**
 * Adds a Content Security Policy: the page may only run the client's own scripts. Otherwise a
 * script from a hub's text or from a library could read the tokens in the browser's storage, for
 * the hub and for the cloud. Pictures, frames, streams and hubs may be at any address.
 */
function contentSecurityPolicy(): Plugin {
  return {
    name: 'own-scripts-alone',
    transformIndexHtml: {
      order: 'post',
      handler(html) {
        const inline = [...html.matchAll(/<script>([^]*?)<\/script>/g)].map(
          ([, script = '']) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
        )
        const scripts = ["'self'", "'wasm-unsafe-eval'", ...inline].join(' ')
        const content = `script-src ${scripts}; object-src 'none'; base-uri 'self'`
        const attrs = { 'http-equiv': 'Content-Security-Policy', content }
        return [{ tag: 'meta', attrs, injectTo: 'head-prepend' }]
      },
    },
  }
}

/**
 * Adds a comment to the files that every start needs, which makes Chromium compile them in the
 * background as soon as they are loaded. Otherwise it would compile each function on the main
 * thread when it is first called. Other browsers ignore the comment.
 */
function compileEarly(): Plugin {
  return {
    name: 'compiled-ahead',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        for (const file of Object.values(bundle)) {
          if (file.type !== 'chunk' || !/^(index|vendor|frame|tiles|dashboards)$/.test(file.name))
            continue
          file.code = `//# allFunctionsCalledOnLoad\n${file.code}`
        }
      },
    },
  }
}

/**
 * Copies files of packages next to the client without changing them. Libraries load these files by
 * name when they are needed, so the files can't be bundled.
 */
function copyPackageFiles(files: ReadonlyMap<string, string>): Plugin {
  const readPackageFile = (file: string) =>
    readFileSync(new URL(`node_modules/${file}`, import.meta.url))
  return {
    name: 'files-as-they-are',
    configureServer({ middlewares }) {
      middlewares.use((request, response, next) => {
        const name = request.url?.slice(1) ?? ''
        const file = files.get(name)
        if (!file) return next()
        const type = name.endsWith('.js') ? 'text/javascript' : 'application/octet-stream'
        response.setHeader('Content-Type', name.endsWith('.wasm') ? 'application/wasm' : type)
        response.end(readPackageFile(file))
      })
    },
    generateBundle() {
      for (const [fileName, file] of files) {
        this.emitFile({ type: 'asset', fileName, source: readPackageFile(file) })
      }
    },
  }
}

/**
 * Makes the client installable. Its service worker caches the client's own files, but no responses
 * of a hub.
 */
function progressiveWebApp() {
  return VitePWA({
    injectRegister: null,
    manifest: {
      name: 'ZediRaro',
      short_name: 'Yavo',
      description: 'Unified smart home hub and control platform',
      start_url: '/',
      scope: './',
      display: 'standalone',
      lang: 'en',
      background_color: '#ffffff',
      theme_color: '#0f172a',
    },
    includeManifestIcons: false,
    workbox: {
      globPatterns: [
        '*.{html,json,ico}',
        'Images/**',
        'assets/**/*.{js,css}',
        // Without its icon font, an old build would show no icons when it starts after an update.
        'assets/icons-*.woff2',
      ],
      // This file is large, and many users never open a building model, so it isn't cached in
      // advance.
      globIgnores: ['assets/web-ifc*'],
      navigateFallback: '/index.html',
      navigateFallbackDenylist: [/^\/api\//],
      clientsClaim: true,
      skipWaiting: true,
      cleanupOutdatedCaches: true,
      runtimeCaching: [
        {
          urlPattern: ({ url, sameOrigin }) =>
            sameOrigin && !url.search && /^\/(assets|images)\//.test(url.pathname),
          handler: 'CacheFirst',
          options: {
            cacheName: 'assets-cache',
            expiration: { maxEntries: 50, maxAgeSeconds: 30 * 24 * 3600 },
          },
        },
      ],
    },
  })
}
