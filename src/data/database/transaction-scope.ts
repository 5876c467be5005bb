/** Knows whether code was called from inside a transaction. */
export interface TransactionScope {
  run<R>(action: () => Promise<R>): Promise<R>;
  isInside(): boolean;
}

let scope: TransactionScope = { run: (action) => action(), isInside: () => false };

/**
 * A write on the database from inside `writeTxn` waits for the transaction around it. A page can't tell such
 * a write from others, Node can: its tests set a scope, and the mistake fails there at once.
 */
export function setTransactionScope(replacement: TransactionScope): void {
  scope = replacement;
}

export function transactionScope(): TransactionScope {
  return scope;
}
