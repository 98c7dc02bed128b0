import type { Server, ServerResponse } from 'node:http'
import { Socket } from 'node:net'

interface Connection {
  socket: Socket
  /** The reply to the last request, until the client has received all of it. */
  response?: ServerResponse
}

/**
 * Whether the client waits for the server: its request has arrived, and the reply hasn't begun. After that, a client that
 * doesn't read the reply counts as silent.
 */
const isWaitingForReply = ({ response }: Connection) => response?.req.complete && !response.headersSent

/**
 * Limits the connections of each IP address: a machine that opens as many as it can must leave some for others, even for
 * phones that share its address. A new connection replaces the one that has been silent longest, even in the middle of a
 * request. Connections that wait for a reply stay open.
 */
export const limitConnections = (server: Server, maxPerAddress: number) => {
  /** By IP address, then by port. The connection that has been silent longest comes first. */
  const connectionsByAddress = new Map<string, Map<number, Connection>>()

  server.on('connection', socket => {
    if (!(socket instanceof Socket)) return
    const { remoteAddress = '', remotePort = 0 } = socket
    const ownConnections = connectionsByAddress.get(remoteAddress) ?? new Map<number, Connection>()
    connectionsByAddress.set(remoteAddress, ownConnections)
    if (ownConnections.size >= maxPerAddress) {
      const silent = ownConnections.entries().find(([, connection]) => !isWaitingForReply(connection))
      if (!silent) return void socket.destroy()
      ownConnections.delete(silent[0])
      silent[1].socket.destroy()
    }
    const connection = { socket }
    ownConnections.set(remotePort, connection)
    socket.once('close', () => {
      // Another connection may have this port by now.
      if (ownConnections.get(remotePort) === connection) ownConnections.delete(remotePort)
      if (!ownConnections.size) connectionsByAddress.delete(remoteAddress)
    })
  })

  // With https, a request has a different socket from its connection, but the same port.
  server.on('request', (request, response) => {
    const { socket } = request
    const { remoteAddress = '', remotePort = 0 } = socket
    const ownConnections = connectionsByAddress.get(remoteAddress)
    const connection = ownConnections?.get(remotePort)
    if (!ownConnections || !connection) return
    const markActive = () => {
      if (ownConnections.get(remotePort) !== connection) return
      ownConnections.delete(remotePort)
      ownConnections.set(remotePort, connection)
    }
    markActive()
    connection.response = response
    // A client may send many requests before it reads the first reply. Each adds listeners, and Node would log a warning.
    socket.setMaxListeners(0)
    // A picture may take long to arrive or to leave on a slow connection, which isn't silent meanwhile.
    socket.on('data', markActive).on('drain', markActive)
    response.once('close', () => {
      socket.off('data', markActive).off('drain', markActive)
      if (connection.response === response) connection.response = undefined
      markActive()
    })
  })
}
