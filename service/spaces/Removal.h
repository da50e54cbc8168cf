#pragma once
#include "service/storage/Storage.h"

class Backend;

// A scene holds up to 20,000 things and the sessions of years, and everybody waits for a write. So one that is deleted
// is gone for all at once, and what it held goes in parts.
namespace Removal {

constexpr int64_t Nowhere = 0;  // the space of what is being removed; nobody finds anything there

void Scenes(Storage& storage, Database& database, int64_t scene, int64_t space);  // one, or all of a space
void GoOn(Backend& backend);  // with what the service had left; after all tables

}  // namespace Removal
