const { availableParallelism } = require('node:os')

module.exports = {
  rootDir: '..',
  testEnvironment: 'node',
  testMatch: ['<rootDir>/e2e/**/*.e2e.ts'],
  // Plain modules without the app's own transforms: some functions here run inside the page.
  transform: {
    '\\.m?[jt]sx?$': [
      'babel-jest',
      {
        configFile: false,
        presets: ['@babel/preset-typescript'],
        plugins: ['@babel/plugin-transform-modules-commonjs'],
      },
    ],
  },
  moduleNameMapper: { '^@/(.*)$': '<rootDir>/$1' },
  moduleFileExtensions: ['ts', 'js', 'mjs', 'json'],
  globalSetup: '<rootDir>/e2e/setup/start.ts',
  globalTeardown: '<rootDir>/e2e/setup/stop.ts',
  // On a busy machine with two cores, a flow of ten seconds takes over a minute.
  testTimeout: 300_000,
  // All workers share one backend, which more of them would only slow down.
  maxWorkers: Math.min(3, availableParallelism()),
}
