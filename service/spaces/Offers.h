#pragma once
#include <string>
#include <vector>

#include "service/storage/Database.h"

// The files and templates of which the things of a scene are made, as they are kept: links begin with `Links::Here`.
std::vector<std::string> OffersOf(Database& database, int64_t scene);
