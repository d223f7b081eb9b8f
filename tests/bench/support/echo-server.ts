/*
 * Sends every WebSocket message back to its sender, and tells the parent process the port once it
 * listens.
 */
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'

const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
server.on('connection', (socket) => socket.on('message', (message) => socket.send(message)))
server.on('listening', () => process.send!((server.address() as AddressInfo).port))
