import type { Server } from 'node:http'
import { Socket } from 'node:net'

/** The open connections of one address by their ports. */
interface Held {
  /** Those that ask for nothing; first whoever has been silent longest. */
  silent: Map<number, Socket>
  answered: Set<number>
}

/**
 * A machine that opens as many connections as it can would leave none to others, nor to the phones beside it that share its
 * address: who is silent makes room for who comes, and nobody does who waits for an answer.
 */
export const keepRoom = (server: Server, most: number) => {
  const open = new Map<string, Held>()

  server.on('connection', socket => {
    if (!(socket instanceof Socket)) return
    const { remoteAddress = '', remotePort = 0 } = socket
    const held = open.get(remoteAddress) ?? { silent: new Map(), answered: new Set() }
    open.set(remoteAddress, held)
    const [longest] = held.silent
    if (held.silent.size + held.answered.size >= most) {
      if (!longest) return void socket.destroy()
      held.silent.delete(longest[0])
      longest[1].destroy()
    }
    held.silent.set(remotePort, socket)
    socket.once('close', () => {
      // Its port may be another connection's by now.
      if (held.silent.get(remotePort) === socket) held.silent.delete(remotePort)
      if (!held.silent.size && !held.answered.size) open.delete(remoteAddress)
    })
  })

  // Over https a request names another socket than the connection, but the same port.
  server.on('request', ({ socket: { remoteAddress = '', remotePort = 0 } }, answer) => {
    const held = open.get(remoteAddress)
    const socket = held?.silent.get(remotePort)
    if (!held || !socket) return
    held.silent.delete(remotePort)
    held.answered.add(remotePort)
    answer.once('close', () => {
      held.answered.delete(remotePort)
      if (!socket.destroyed) held.silent.set(remotePort, socket)
      else if (!held.silent.size && !held.answered.size) open.delete(remoteAddress)
    })
  })
}
