// Preloaded into the Expo server that `npm start` runs. Ends it when `npm start` ends or crashes.
process.on('disconnect', () => process.exit())
