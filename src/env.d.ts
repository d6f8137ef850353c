/// <reference types="vite/client" />

/** The environment mode that the build was made for. */
declare const __ENV_MODE__: 'local' | 'test' | 'prod'
