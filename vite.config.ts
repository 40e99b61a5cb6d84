import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const hub = `http://localhost:${process.env.HUB_PORT ?? 16161}`

export default defineConfig({
  plugins: [vue(), tailwindcss()],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  build: { target: ['chrome111', 'safari16.4'], chunkSizeWarningLimit: 900 },
  server: {
    proxy: {
      '/api': hub,
      '/users': { target: hub, bypass: (request) => (isPage(request) ? request.url : undefined) },
      '/socket.io': { target: hub, ws: true },
    },
  },
  test: {
    environment: 'jsdom',
    include: ['src/**/*.test.ts', 'hub/**/*.test.ts', 'scripts/**/*.test.ts'],
    testTimeout: 10_000,
  },
})

function isPage(request: { headers: { accept?: string } }) {
  return request.headers.accept?.includes('text/html') ?? false
}
