import type { Warehouse } from './stock.ts'

/** Whoever counts stock keeps the warehouses that have no person of their own, or whose person has left. */
export const isKeptBy = (
  { UserID, KeeperName }: Pick<Warehouse, 'UserID' | 'KeeperName'>,
  person: number | undefined,
  countsStock: boolean,
) => KeeperName ? UserID === person : countsStock

/** Who keeps these warehouses, each person named once. */
export const keeperNames = (warehouses: readonly Pick<Warehouse, 'KeeperName'>[]) =>
  [...new Set(warehouses.flatMap(({ KeeperName }) => KeeperName || []))].join(' / ')
