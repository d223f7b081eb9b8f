import { start } from 'node:repl'
import { createCompanionApp, pairCompanionApp } from './companion-app'

// npx tsx tests/support/try-companion-app.ts "marwen-pair:ABCD2345@http://127.0.0.1:8080" opens a prompt with `app`, the
// phone that the code has paired. "http://127.0.0.1:8080/api/v1" and a token in its place take up one that is paired.

const [, , from = '', token] = process.argv
const app = token ? createCompanionApp(from, token) : await pairCompanionApp(from)
console.log(`Paired with the token ${app.token}. Try: await app.competitions()`)
Object.assign(start('app> ').context, { app })
