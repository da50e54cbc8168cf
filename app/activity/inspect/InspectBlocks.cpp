/*
 * Gives scripts their blocks for close looks: one opens a look, one ends it, and a trigger hears
 * of it. The object is chosen from a list of the things present and found again by its id, and the
 * audience is turned into players for QueltInspect, which reaches them.
 */
#include "app/activity/inspect/InspectBlocks.h"

#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/inspect/QueltInspect.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/space/nodes/UseWords.h"

namespace Quelt::Creator {

namespace {

constexpr const char* InspectedList = "creator.inspects";

void OpenInspected(ScriptRun run, Choice object, std::optional<Choice> audience) {
  QueltInspect* thing = QueltInspect::Find(object);
  if (!thing) return CreatorFlowBlocks::Missing("Examine", "no object with Examine by that id in this scene.");
  thing->OpenFor(CreatorFlowBlocks::PlayersOf(audience, run));
}

void Close(ScriptRun run, std::optional<Choice> audience) {
  QueltInspect::CloseFor(CreatorFlowBlocks::PlayersOf(audience, run));
}

class InspectedTrigger final : public FeatureTrigger {
 public:
  explicit InspectedTrigger(BlockParameters& inputs) : object_(inputs.GetDropdown("object")) {}

 private:
  // Inspected is raised on the device of the one who looks, and not for a maker's trial.
  void Hook() override { Hear(*QueltInspect::Inspected, &InspectedTrigger::OnInspected); }
  void OnInspected(QueltInspect& thing) {
    if (thing.Id() == object_) Fire();
  }
  std::string object_;
};

std::vector<NamedRecord> Inspected() {
  std::vector<NamedRecord> all;
  // A thing without an id is left out, as a block could not find it again.
  for (const QueltInspect* thing : QueltInspect::Present()) {
    if (!thing->Id().empty()) all.push_back({thing->Id(), thing->Title()});
  }
  return RecordLists::Sorted(std::move(all));
}

}  // namespace

void RegisterInspectBlocks() {
  RecordLists::Add(InspectedList, &Inspected, "flow.objects.unknown");
  // Things come and go while the workspace is open, so the list is announced as changed under the
  // same name it was added by.
  QueltInspect::ListChanged->Listen(Action<>([] { DynamicDropdownRegistry::Changed(InspectedList); }));
  // The input names stand in the order of the handler's parameters after the run.
  BlockCommandRegistry::Register("inspect_open", {"object", "audience"}, &OpenInspected);
  UseWords::Add("inspect_open", "use.look");
  BlockCommandRegistry::Register("inspect_close", {"audience"}, &Close);
  BlockCommandRegistry::Register<InspectedTrigger>("trigger_inspected");
}

}  // namespace Quelt::Creator
