#pragma once
#include <cstdint>

class Database;

// A number for a new row of a table that people name by its "id". It is random, so that nobody finds the others by
// counting.
int64_t NewNumber(Database& database, const char* table);
