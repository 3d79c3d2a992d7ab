module.exports = {
  rootDir: '..',
  testEnvironment: 'node',
  testMatch: ['<rootDir>/e2e/**/*.e2e.ts'],
  transform: { '\\.[jt]sx?$': ['babel-jest', { caller: { name: 'metro', platform: 'android' } }] },
  globalSetup: '<rootDir>/e2e/setup/start.ts',
  globalTeardown: '<rootDir>/e2e/setup/stop.ts',
  testTimeout: 60_000,
  maxWorkers: 3,
}
