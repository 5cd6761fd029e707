// Stands in for the script of an object that has none.
