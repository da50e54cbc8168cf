#pragma once
#include <string>
#include <string_view>

class Database;

// Names that people can't tell apart: "mila" with a Cyrillic i, with an accent that covers the dot, or with invisible
// characters. Nobody can sign up under a name that looks like somebody else's.
namespace LookAlike {

// The same for all names that look the same, whatever their case.
std::string Of(std::string_view name);
std::string WithoutInvisible(std::string_view name);

bool IsTaken(Database& database, std::string_view name);
// Accounts that were made before names were compared so.
void AddMissing(Database& database);

}  // namespace LookAlike
