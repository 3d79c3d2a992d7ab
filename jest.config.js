module.exports = {
  preset: 'jest-expo/android',
  moduleNameMapper: { '^@/(.*)$': '<rootDir>/$1' },
  testMatch: ['<rootDir>/{lib,components,routes,dev,locales,supabase}/**/*.test.{ts,tsx}'],
  testPathIgnorePatterns: ['/node_modules/', '/.backend/'],
}
