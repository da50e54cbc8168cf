#pragma once
#include <string_view>

#include "service/storage/Database.h"

// Writes the things of scenes. Their texts may be megabytes: what the service asks for in a write stands beside them.
namespace ElementRows {

// Answers its id. `parent`: the number of the thing under which it hangs, as its text says.
int64_t Add(Database& database, int64_t scene, int64_t kind, std::string_view number, std::string_view content,
            std::string_view parent, std::optional<int64_t> id = {});
void Change(Database& database, int64_t id, std::string_view content, std::string_view parent);

}  // namespace ElementRows
