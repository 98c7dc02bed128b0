import type { Server, ServerResponse } from 'node:http'
import { Socket } from 'node:net'

interface Connection {
  socket: Socket
  /** The reply to the last request, until the client has received all of it. */
  answer?: ServerResponse
}

/** A request arrived, and its reply hasn't begun. Once it has, a client that doesn't read it counts as silent. */
const isWaitingForReply = ({ answer }: Connection) => answer?.req.complete && !answer.headersSent

/**
 * Limits the connections of each IP address: a machine that opens as many as it can must leave some for others, also for
 * phones that share its address. A new connection replaces the one that has been silent longest, even in the middle of a
 * request. Connections that wait for a reply stay open.
 */
export const limitConnections = (server: Server, most: number) => {
  /** By IP address, then by port. The connection that has been silent longest comes first. */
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
      // Another connection may have this port by now.
      if (held.get(remotePort) === connection) held.delete(remotePort)
      if (!held.size) open.delete(remoteAddress)
    })
  })

  // With https, a request has another socket than its connection, but the same port.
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
    // A picture may take long to arrive or to leave on a slow connection, which isn't silent meanwhile.
    socket.on('data', markActive).on('drain', markActive)
    answer.once('close', () => {
      socket.off('data', markActive).off('drain', markActive)
      if (connection.answer === answer) connection.answer = undefined
      markActive()
    })
  })
}
