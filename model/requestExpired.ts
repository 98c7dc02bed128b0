/** The `ret` of a refusal to do what no phone waits for any more: nothing was done. One that still waits asks again. */
export const requestExpired = -408
