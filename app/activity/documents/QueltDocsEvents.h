#pragma once
#include "app/activity/documents/QueltDocs.h"

namespace Quelt::Creator {

// Lets a thing in a scene react to what the player here reads: built into the scene, with its listeners.
// Nothing in the program uses it now. It stays for scenes whose code builds such things.
class QueltDocsEvents final : public Component {
 public:
  Event<const std::string&> onOpened, onFinished;  // the document
  Event<const std::string&, int> onPage;
  Event<const std::string&, int> onSearch;  // the words, and how many hits

  void OnEnable() override;
  void OnDisable() override;

 private:
  void OnSearched(const std::string&, const std::string& words, int hits) { onSearch(words, hits); }
};

}  // namespace Quelt::Creator
