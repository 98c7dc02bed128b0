import type { Server, ServerResponse } from 'node:http'
import { Socket } from 'node:net'

interface Connection {
  socket: Socket
  /** What answers the last request, until all of it was taken. */
  answer?: ServerResponse
}

/** Somebody has asked, and the answer hasn't begun: whoever takes it slowly, or not at all, is as silent as one who asks nothing. */
const isWaitingForReply = ({ answer }: Connection) => answer?.req.complete && !answer.headersSent

/**
 * A machine that opens as many connections as it can would leave none to others, nor to the phones beside it that share its
 * address: who is silent makes room for who comes, also in the middle of a request, and nobody does who waits for an answer.
 */
export const limitConnections = (server: Server, most: number) => {
  /** The open connections of each address by their ports; first whoever has been silent longest. */
  const open = new Map<string, Map<number, Connection>>()

  server.on('connection', socket => {
    if (!(socket instanceof Socket)) return
    const { remoteAddress = '', remotePort = 0 } = socket
    const held = open.get(remoteAddress) ?? new Map<number, Connection>()
    open.set(remoteAddress, held)
    if (held.size >= most) {
      const silent = held.entries().find(([, connection]) => !isWaitingForReply(connection))
      if (!silent) return void socket.destroy()
      held.delete(silent[0])
      silent[1].socket.destroy()
    }
    const connection = { socket }
    held.set(remotePort, connection)
    socket.once('close', () => {
      // Its port may be another connection's by now.
      if (held.get(remotePort) === connection) held.delete(remotePort)
      if (!held.size) open.delete(remoteAddress)
    })
  })

  // Over https a request names another socket than the connection, but the same port.
  server.on('request', (request, answer) => {
    const { socket } = request
    const { remoteAddress = '', remotePort = 0 } = socket
    const held = open.get(remoteAddress)
    const connection = held?.get(remotePort)
    if (!held || !connection) return
    const markActive = () => {
      if (held.get(remotePort) !== connection) return
      held.delete(remotePort)
      held.set(remotePort, connection)
    }
    markActive()
    connection.answer = answer
    // On a slow line a picture comes for long, and goes for long.
    socket.on('data', markActive).on('drain', markActive)
    answer.once('close', () => {
      socket.off('data', markActive).off('drain', markActive)
      if (connection.answer === answer) connection.answer = undefined
      markActive()
    })
  })
}
