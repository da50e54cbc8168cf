#pragma once
#include "app/blocks/language/PageDocument.h"

// The pages of the open scene as text, and back: one page, or all of them.
class SaveSystem {
 public:
  static std::string SerializeProject(bool pretty = false);
  static std::string SerializeCurrentPage(bool pretty = false);
  // Nothing changes where the text can't be read. All pages: those that it doesn't have are deleted here.
  static Reading<bool> DeserializeProject(std::string_view text);
  static Reading<bool> ReplaceForAll(std::string_view text);  // the same for everybody here, and it is saved
  static Reading<bool> DeserializePageIntoCurrent(std::string_view text);

 private:
  static Reading<bool> Replace(std::string_view text, bool forAll);
};
