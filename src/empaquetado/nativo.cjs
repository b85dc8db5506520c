// Takes the place of SQLite's search for its binary: in the bundled program it lies beside the code.
module.exports = (archivo) => require(require('node:path').join(__dirname, archivo));
