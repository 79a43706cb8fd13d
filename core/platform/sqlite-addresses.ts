/**
 * Lets database statements name a file together with its cipher and key. SQLite reads this once,
 * when its module loads, so this one is imported before it.
 */
process.env.SQLITE_USE_URI = "1";
