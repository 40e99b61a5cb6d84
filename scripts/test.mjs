import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { ensureChromium } from './chromium.mjs'
import { ensureInstalled, root } from './prepare.mjs'

ensureInstalled()
const chromium = ensureChromium()

const reports = mkdtempSync(join(tmpdir(), 'yavo-test-'))
const unitReport = join(reports, 'unit.json')
const browserReport = join(reports, 'browser.json')
const total = { passed: 0, failed: 0 }

const [isBuilt] = await Promise.all([
  runStep('build', 'npm run --silent build', singleResult),
  runStep('types', 'npm run --silent typecheck', singleResult),
  runStep('lint', 'npm run --silent lint:code', singleResult),
  runStep('format', 'npm run --silent lint:format', singleResult),
  runStep(
    'unit tests',
    `npx vitest run --reporter=default --reporter=json --outputFile.json="${unitReport}"`,
    unitResult,
  ),
])
// The browser tests run alone, because the other steps would slow down their pages and hubs. If a
// slow machine makes a test fail nevertheless, the second attempt counts, and the output names the
// test.
if (isBuilt)
  await runStep(
    'browser tests',
    'npx playwright test --retries=1 --reporter=list,json',
    browserResult,
    browserProgress(),
  )

rmSync(reports, { recursive: true, force: true })
console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exit(total.failed > 0 ? 1 : 0)

/** Runs a command. Shows the command's output only if the command has failed. */
async function runStep(name, command, count, onLine) {
  const startedAt = Date.now()
  const output = []
  const code = await new Promise((resolve) => {
    const env = {
      ...process.env,
      CHROMIUM_PATH: chromium,
      PLAYWRIGHT_JSON_OUTPUT_FILE: browserReport,
    }
    const child = spawn(command, { cwd: root, env, shell: true, stdio: ['ignore', 'pipe', 'pipe'] })
    child.stdout.on('data', (data) => output.push(data))
    child.stderr.on('data', (data) => output.push(data))
    if (onLine) createInterface(child.stdout).on('line', onLine)
    child.on('exit', resolve)
  })
  const result = count(code)
  // A test runner that crashes without a failed test also counts as a failure.
  if (code !== 0 && result.failed === 0) result.failed = 1
  total.passed += result.passed
  total.failed += result.failed
  const seconds = ((Date.now() - startedAt) / 1000).toFixed(1)
  if (result.failed > 0) process.stdout.write(Buffer.concat(output))
  console.log(`${result.failed > 0 ? '✗' : '✓'} ${name}, ${seconds} s`)
  return result.failed === 0
}

function singleResult(code) {
  return code === 0 ? { passed: 1, failed: 0 } : { passed: 0, failed: 1 }
}

function unitResult() {
  const report = readReport(unitReport)
  return { passed: report?.numPassedTests ?? 0, failed: report?.numFailedTests ?? 0 }
}

/**
 * Returns a function that shows how many browser tests are done, because they take minutes. In a
 * terminal it updates one line, elsewhere it prints a line every hundred tests.
 */
function browserProgress() {
  let testCount = 0
  let doneCount = 0
  return (line) => {
    testCount ||= Number(/^Running (\d+) test/.exec(line)?.[1] ?? 0)
    if (!/^ +\S+ +\d+ .* › /.test(line) || line.includes('(retry #')) return
    doneCount++
    const progress = `  ${doneCount} of ${testCount} browser tests`
    if (process.stdout.isTTY)
      process.stdout.write(doneCount < testCount ? `\r${progress}` : '\r\x1b[K')
    else if (doneCount % 100 === 0) console.log(progress)
  }
}

function browserResult() {
  const report = readReport(browserReport)
  const stats = report?.stats
  for (const { file, line, title } of flakySpecs(report)) {
    console.log(`  passed only at the second attempt: tests/${file}:${line} › ${title}`)
  }
  return { passed: (stats?.expected ?? 0) + (stats?.flaky ?? 0), failed: stats?.unexpected ?? 0 }
}

/** Returns the tests that needed a second attempt. */
function flakySpecs(suite) {
  const ownSpecs = (suite?.specs ?? []).filter(({ tests }) =>
    tests.some((test) => test.status === 'flaky'),
  )
  return [...ownSpecs, ...(suite?.suites ?? []).flatMap(flakySpecs)]
}

function readReport(path) {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return null
  }
}
