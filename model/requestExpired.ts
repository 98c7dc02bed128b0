/**
 * The `ret` of a request that reached the server after its phone had stopped waiting. The server did nothing. If the phone
 * is still waiting, because its clock was wrong, it sends the request again.
 */
export const requestExpired = -408
