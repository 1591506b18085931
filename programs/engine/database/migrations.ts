import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { sha256Hex } from '../../../src/shared/sha256.ts';
import { EngineError } from '../engine-error.ts';
import type { EncryptedDatabase } from './encrypted-database.ts';

type Migration = Readonly<{ name: string; sql: string; sha256: string }>;
export type ChainReference = Readonly<{ migrationsRoot: string; chainSha256: string }>;
export type MigrationChain = Readonly<{ migrations: readonly Migration[]; sha256: string }>;

/** Reads the numbered files of the folder's "migrations", which must count up from 1. */
export async function readMigrationChain(folder: string): Promise<MigrationChain> {
  const files = (await readdir(join(folder, 'migrations'))).filter(isMigration).sort();
  const migrations = await Promise.all(
    files.map(async file => {
      // A checkout may change the line ends; the migration stays the same.
      const text = await readFile(join(folder, 'migrations', file), 'utf8');
      const sql = text.replaceAll('\r\n', '\n');
      return Object.freeze({ name: basename(file, '.sql'), sql, sha256: sha256Hex(sql) });
    }),
  );
  if (!migrations.every(({ name }, index) => Number.parseInt(name, 10) === index + 1)) {
    throw new EngineError('LOCAL_ENGINE_CHAIN_INVALID');
  }
  const listed = migrations.map(({ name, sha256 }) => `${name} ${sha256}\n`).join('');
  return Object.freeze({ migrations: Object.freeze(migrations), sha256: sha256Hex(listed) });
}

/** The same chain that was read before, or a refusal. */
export async function sameMigrationChain({
  migrationsRoot,
  chainSha256,
}: ChainReference): Promise<MigrationChain> {
  const chain = await readMigrationChain(migrationsRoot);
  if (chain.sha256 !== chainSha256) throw new EngineError('LOCAL_ENGINE_CHAIN_INVALID');
  return chain;
}

/** The migrations that the database already has. */
export function appliedMigrations(database: EncryptedDatabase): readonly AppliedMigration[] {
  database.exec(
    'CREATE TABLE IF NOT EXISTS migrations (name TEXT PRIMARY KEY NOT NULL, sha256 TEXT NOT NULL) STRICT',
  );
  return database
    .prepare<[], AppliedMigration>('SELECT name, sha256 FROM migrations ORDER BY name')
    .all();
}

/** What the database lacks of the chain; it must have been made by the chain's beginning. */
export function missingMigrations(
  database: EncryptedDatabase,
  { migrations }: MigrationChain,
): readonly Migration[] {
  const applied = appliedMigrations(database);
  const shared = Math.min(applied.length, migrations.length);
  if (!applied.slice(0, shared).every(({ sha256 }, at) => sha256 === migrations[at]?.sha256)) {
    throw new EngineError('LOCAL_ENGINE_SCHEMA_DIVERGED');
  }
  if (applied.length > migrations.length) throw new EngineError('LOCAL_ENGINE_SCHEMA_NEWER');
  return migrations.slice(shared);
}

/** All of them or none: a failure leaves the database as it was. */
export function migrate(
  database: EncryptedDatabase,
  missing: readonly Migration[],
  onProgress: (done: number, total: number) => void = () => {},
): void {
  if (missing.length === 0) return;
  const note = database.prepare('INSERT INTO migrations (name, sha256) VALUES (?, ?)');
  // A migration may rebuild a table that others refer to; the references are checked at the end.
  database.pragma('foreign_keys = OFF');
  const run = database.transaction(() => {
    missing.forEach(({ name, sql, sha256 }, done) => {
      onProgress(done, missing.length);
      database.exec(sql);
      note.run(name, sha256);
    });
    requireReferences(database);
  });
  try {
    run();
  } finally {
    database.pragma('foreign_keys = ON');
  }
  onProgress(missing.length, missing.length);
}

type AppliedMigration = Pick<Migration, 'name' | 'sha256'>;

function requireReferences(database: EncryptedDatabase): void {
  const broken = database.pragma('foreign_key_check');
  if (!Array.isArray(broken) || broken.length > 0) {
    throw new EngineError('LOCAL_ENGINE_DATABASE_DAMAGED');
  }
}

function isMigration(file: string): boolean {
  return /^\d{4}-[a-z0-9-]+\.sql$/.test(file);
}
