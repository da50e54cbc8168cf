/*
 * Makes blocks as data and puts them into new pages. Block gives a block its id, type and
 * arguments; the named helpers build on it, and When hangs statements under a trigger. AddPage
 * creates the page through the page manager, fills in its document, sends it to the others, saves
 * it and, if wanted, runs it, in that order.
 */
#include "app/making/documents/QueltFlowWriter.h"

#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "base/Log.h"
#include "base/Random.h"

namespace Quelt::Creator {

UnifiedBlock QueltFlowWriter::Block(std::string_view type, Values arguments) {
  UnifiedBlock block;
  block.Guid = Secure::HexId().substr(0, 12);
  block.Type = type;
  for (const auto& [name, value] : arguments) block.Arguments->emplace(std::string(name), SocketValue(value));
  return block;
}

UnifiedBlock QueltFlowWriter::When(UnifiedBlock trigger, Blocks statements) {
  trigger.X = trigger.Y = 200;
  // The body becomes a single branch with these statements; whatever the trigger had there is
  // replaced.
  trigger.Body = {{.Statements = std::move(statements)}};
  return trigger;
}

UnifiedBlock QueltFlowWriter::WhenPageStarts(Blocks statements) {
  return When(Block("events_when_page_starts"), std::move(statements));
}

UnifiedBlock QueltFlowWriter::WhenEntersZone(std::string_view zone, Blocks statements) {
  return When(Block("trigger_zone_player", {{"action", "Enters"}, {"zone", zone}}), std::move(statements));
}

UnifiedBlock QueltFlowWriter::StartQuiz(std::string_view quiz, std::string_view audience) {
  return Block("quiz_start", {{"quiz", quiz}, {"audience", audience}, {"pacing", "Self paced"}, {"wait", "Wait"}});
}

UnifiedBlock QueltFlowWriter::StartDialogue(std::string_view dialogue, std::string_view audience) {
  return Block("dialogues_start",
               {{"dialogue", dialogue}, {"audience", audience}, {"mode", "default"}, {"wait", "Wait"}});
}

UnifiedBlock QueltFlowWriter::PlayCutscene(std::string_view cutscene) {
  return Block("present_cutscene", {{"cutscene", cutscene}, {"audience", Everyone}, {"wait", "Wait"}});
}

Ref<PageData> QueltFlowWriter::AddPage(const std::string& name, Blocks roots, bool runNow, bool autoStart) {
  return AddPage({.PageName = name, .AutoStart = autoStart, .Roots = std::move(roots)}, runNow);
}

Ref<PageData> QueltFlowWriter::AddPage(UnifiedPageDocument like, bool runNow) {
  PageManager* pages = PageManager::Instance.Get();
  if (!pages) {
    Log::Warning("[QueltFlowWriter] No page manager in this room.");
    return nullptr;
  }
  // Without a choice in `like` the page starts by itself.
  const bool autoStart = like.AutoStart.value_or(true);
  PageData& page = pages->CreatePage(like.PageName);
  std::optional<UnifiedPageDocument> document = pages->Document(page.Id);
  if (!document) return nullptr;
  // What isn't set here, such as the id, stays as CreatePage made it.
  document->Variables = std::move(like.Variables);
  document->Messages = std::move(like.Messages);
  document->Roots = std::move(like.Roots);
  document->AutoStart = autoStart;
  pages->Take(std::move(*document));
  if (!autoStart) {  // the others have made it too, and theirs would start
    // Put to true first, so that SetAutoStart goes from true to false even if Take has already set
    // false here.
    page.AutoStart = true;
    pages->SetAutoStart(page, false);
  }
  if (WorkspaceEditSync::Instance) WorkspaceEditSync::Instance->BroadcastPage(page.Id);  // they know only its name
  if (AutoSaveManager::Instance) {
    AutoSaveManager::Instance->MarkDirty(page.Id);
    AutoSaveManager::Instance->FlushPage(page.Id);
  }
  // Comes last, so that the page runs with its blocks in place, after it was sent and saved.
  if (runNow) pages->ExecutePage(page, true);
  return page;
}

}  // namespace Quelt::Creator
