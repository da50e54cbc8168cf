#pragma once
#include <map>

#include "app/making/documents/QueltLibraryStore.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

// Finds documents that a scene uses and that can't be had any more. They are read for it once in a while; until one
// knows, they count as there.
class UsedDocuments {
 public:
  template <class T>
  static bool Gone(QueltLibraryStore<T>& library, const std::string& id) {
    if (id.empty() || library.Known(id)) return false;
    Asked& asked = (*asked_)[id];
    if (!asked.at || Clock::RealTime() - *asked.at > Again) {
      asked.at = Clock::RealTime();
      Ask(&library, id).Forget();
    }
    return asked.gone;
  }

 private:
  static constexpr double Again = 10;  // seconds
  struct Asked {
    std::optional<double> at;
    bool gone = false;
  };
  template <class T>
  static Task<> Ask(QueltLibraryStore<T>* library, std::string id) {
    const bool gone = !co_await library->Resolve(id);
    if (std::exchange((*asked_)[id].gone, gone) != gone) QueltSceneCheck::LookAgain();
  }
  static inline PerRun<std::map<std::string, Asked>> asked_;
};

}  // namespace Quelt::Creator
