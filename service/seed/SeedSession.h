#pragma once
#include <string>

#include "base/data/Json.h"

class Database;

// A lesson that a class had last month, so that whoever leads the next one sees what remains of it.
struct SeedSession {
  static void Add(Database& database, const std::string& scene, const Json& scoring);
};
