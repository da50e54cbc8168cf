#pragma once
#include "app/blocks/language/PageDocument.h"
#include "base/Object.h"
#include "base/Task.h"

struct PageData;

namespace Quelt::Creator {

// Writes scripts for tools that set up an activity: blocks as they are stored, and pages that hold them.
//
//   QueltFlowWriter::AddPage("Fire drill", {QueltFlowWriter::WhenPageStarts({QueltFlowWriter::StartQuiz(id)})}, true);
class QueltFlowWriter {
 public:
  static constexpr std::string_view Everyone = "All users connected", Whoever = "User who triggered event";
  using Blocks = std::vector<UnifiedBlock>;
  using Values = std::initializer_list<std::pair<std::string_view, Json>>;

  static UnifiedBlock Block(std::string_view type, Values arguments = {});
  static UnifiedBlock When(UnifiedBlock trigger, Blocks statements);
  static UnifiedBlock WhenPageStarts(Blocks statements);
  static UnifiedBlock WhenEntersZone(std::string_view zone, Blocks statements);
  static UnifiedBlock StartQuiz(std::string_view quiz, std::string_view audience = Everyone);
  static UnifiedBlock StartDialogue(std::string_view dialogue, std::string_view audience = Everyone);
  static UnifiedBlock PlayCutscene(std::string_view cutscene);

  // A new page of the open scene, saved at once. None where there is no program to add to. The page that one looks at
  // stays open.
  static Ref<PageData> AddPage(const std::string& name, Blocks roots, bool runNow, bool autoStart = true);
  static Ref<PageData> AddPage(UnifiedPageDocument like, bool runNow);  // with the variables and messages of that one
};

}  // namespace Quelt::Creator
