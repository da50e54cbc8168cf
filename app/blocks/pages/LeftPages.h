#pragma once
#include "app/blocks/language/PageDocument.h"
#include "base/Task.h"

// Scripts whose last changes couldn't reach the backend before their maker left. They wait on this device until that
// person enters the scene again. If somebody else has changed the same page meanwhile, both versions stay.
namespace LeftPages {
void Keep(const std::string& who, const UnifiedPageDocument& page);  // `who`: the account of its maker
void Forget(const std::string& who, const UnifiedPageDocument& page);
Task<> Send(std::string sceneId);

// As a page of its own, which doesn't start by itself. False if it couldn't be saved.
Task<bool> SaveBeside(UnifiedPageDocument page);
}  // namespace LeftPages
