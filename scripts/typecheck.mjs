import { spawn } from 'node:child_process'
import { root } from './prepare.mjs'

// The client knows the browser only; the hub, the tests and these scripts know Node as well.
const projects = ['tsconfig.json', 'tsconfig.node.json']

const codes = await Promise.all(
  projects.map(
    (project) =>
      new Promise((resolve) => {
        const args = ['vue-tsc', '--noEmit', '-p', project]
        spawn('npx', args, { cwd: root, stdio: 'inherit' }).on('exit', resolve)
      }),
  ),
)
process.exit(codes.every((code) => code === 0) ? 0 : 1)
