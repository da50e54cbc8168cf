#pragma once
#include "app/activity/clues/QueltClues.h"

namespace Quelt::Creator {

// The documents that people can read in the open scene: on its boards, in its knowledge bases and those of its roles.
struct SceneDocuments {
  static std::vector<std::string> Bases();            // ids of knowledge bases
  static bool IsInBase(const std::string& document);  // or may be: not all of them are read yet
  static void Boot();                                 // their clues, and what the scene uses from the library
};

// Words in sheets that become a clue for whoever reads them.
class DocClues final : public IClueSource {
 public:
  std::vector<SceneClue> Clues(const ClueScope& scope) const override;
  Task<> Load(ClueScope scope) override;
};

}  // namespace Quelt::Creator
