// Loaded into the tools that `npm start` runs, so that none outlives it, however it ends.
process.on('disconnect', () => process.exit())
