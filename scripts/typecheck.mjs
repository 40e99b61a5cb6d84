import { spawn } from 'node:child_process'
import { root } from './prepare.mjs'

// The client can only use the types of the browser. The hub, the tests and these scripts can also
// use those of Node, so they have a configuration of their own.
const projects = ['tsconfig.json', 'tsconfig.node.json']

const codes = await Promise.all(
  projects.map(
    (project) =>
      new Promise((resolve) => {
        const command = `npx vue-tsc --noEmit -p ${project}`
        spawn(command, { cwd: root, shell: true, stdio: 'inherit' }).on('exit', resolve)
      }),
  ),
)
process.exit(codes.every((code) => code === 0) ? 0 : 1)
