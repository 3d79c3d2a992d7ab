// Preloaded into the tools that `npm start` runs. Ends each tool when `npm start` ends or crashes.
process.on('disconnect', () => process.exit())
