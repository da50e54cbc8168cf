#pragma once
#include "app/blocks/pages/PageStore.h"

namespace Quelt::Tutorial {

// Keeps the scripts that somebody writes on the island, for as long as they are there.
class QueltTourPageStore final : public Object, public IPageStore {
 public:
  Task<Reading<UnifiedPageDocument>> Load(std::string sceneId, std::string pageId) override;
  Task<Reading<UnifiedPageDocument>> Save(std::string sceneId, UnifiedPageDocument page) override;
  Task<Reading<std::vector<PageMetadata>>> List(std::string sceneId) override;
  Task<Reading<bool>> Delete(std::string sceneId, std::string pageId) override;

  // In place of the backend, which all other rooms need: it must have its place back before the next one opens.
  static void Install();
  static void GiveBack();

 private:
  std::map<std::string, UnifiedPageDocument> pages_;
  int64_t version_ = 0;
};

}  // namespace Quelt::Tutorial
