/** Files stored on the device in IndexedDB, as they are too large for `localStorage`. The browser may delete them. */

const store = 'files'

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('velmora', 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore(store)
    opening.onsuccess = () => resolve(opening.result)
    opening.onerror = () => reject(opening.error)
  })
}

async function inStore<Result>(
  mode: IDBTransactionMode,
  work: (files: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const database = await openDatabase()
  try {
    return await new Promise<Result>((resolve, reject) => {
      const transaction = database.transaction(store, mode)
      const request = work(transaction.objectStore(store))
      transaction.oncomplete = () => resolve(request.result)
      transaction.onabort = () => reject(transaction.error)
    })
  } finally {
    database.close()
  }
}

export async function saveFiles(name: string, files: Blob[]): Promise<void> {
  await inStore('readwrite', (all) => all.put(files, name))
}

export async function readSavedFiles(name: string): Promise<Blob[]> {
  const files = await inStore<unknown>('readonly', (all) => all.get(name))
  return Array.isArray(files) ? files : []
}

export async function deleteSavedFiles(name: string): Promise<void> {
  await inStore('readwrite', (all) => all.delete(name))
}

export async function savedFileNames(): Promise<string[]> {
  return (await inStore('readonly', (all) => all.getAllKeys())).map(String)
}
