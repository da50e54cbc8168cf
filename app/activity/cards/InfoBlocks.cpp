/*
 * Gives scripts a command that opens a card, a trigger that fires when one is opened, and a list
 * of the cards by title. The command looks the card up and leaves the opening to it, while the
 * trigger hears what the card raises when it opens. The list is marked as changed each time a card
 * says that it has changed.
 */
#include "app/activity/cards/InfoBlocks.h"

#include "app/activity/cards/QueltInfo.h"
#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/space/nodes/UseWords.h"

namespace Quelt::Creator {

namespace {

constexpr const char* List = "creator.infos";

void Open(ScriptRun run, Choice info, std::optional<Choice> audience) {
  QueltInfo* card = QueltInfo::Find(info);
  if (!card) return CreatorFlowBlocks::Missing("Open info card", "no such info card in this scene.");
  card->OpenFor(CreatorFlowBlocks::PlayersOf(audience, run));
}

class InfoLookedTrigger final : public FeatureTrigger {
 public:
  explicit InfoLookedTrigger(BlockParameters& inputs) : info_(inputs.GetDropdown("info")) {}

 private:
  void Hook() override { Hear(*QueltInfo::Looked, &InfoLookedTrigger::OnLooked); }
  void OnLooked(QueltInfo& card) {
    // Looked tells of whichever card was opened, so the chosen one is picked out by its id.
    if (card.Id() == info_) Fire();
  }
  std::string info_;
};

std::vector<NamedRecord> Cards() {
  std::vector<NamedRecord> all;
  for (const QueltInfo* card : QueltInfo::Present()) {
    // A script finds a card by its id, so one without an id can't be offered.
    if (!card->Id().empty()) all.push_back({card->Id(), card->Title()});
  }
  return RecordLists::Sorted(std::move(all));
}

}  // namespace

void RegisterInfoBlocks() {
  RecordLists::Add(List, &Cards, "flow.objects.unknown");
  QueltInfo::Changed->Listen(Action<>([] { DynamicDropdownRegistry::Changed(List); }));
  BlockCommandRegistry::Register("info_open", {"info", "audience"}, &Open);
  UseWords::Add("info_open", "use.read");
  BlockCommandRegistry::Register<InfoLookedTrigger>("trigger_info_looked");
}

}  // namespace Quelt::Creator
