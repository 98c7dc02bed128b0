import type { Warehouse } from './stock.ts'

/** If no employee is in charge of a warehouse, or if they have left the store, all who may check stock are in charge. */
export const isInChargeOfWarehouse = (
  { UserID, KeeperName }: Pick<Warehouse, 'UserID' | 'KeeperName'>,
  userID: number | undefined,
  mayCheckStock: boolean,
) => KeeperName ? UserID === userID : mayCheckStock

/** The names of the employees in charge, each once, separated by " / ". */
export const joinKeeperNames = (warehouses: readonly Pick<Warehouse, 'KeeperName'>[]) =>
  [...new Set(warehouses.flatMap(({ KeeperName }) => KeeperName || []))].join(' / ')
