/// <reference types="vite/client" />

/** Replaced at build time, see `define` in vite.config.ts. */
declare const __ENV_MODE__: 'local' | 'test' | 'prod'
