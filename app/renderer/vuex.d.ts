/** The package names its types in a way that the compiler's module resolution can't follow. */
declare module 'vuex' {
  export * from 'vuex/types/index.d.ts';
}
