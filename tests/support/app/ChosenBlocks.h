#pragma once
#include <map>

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/workspace/canvas/BlockView.h"
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "tests/support/app/Blocks.h"

// Blocks as they come out of the catalogue, with the first of all choices that the scene offers. They wait for nobody,
// and what takes its time takes a tenth of a second.
namespace ChosenBlocks {

inline UnifiedBlock Of(const BlockDefinition& block, const char* audience = "All users connected") {
  const auto view = Make<BlockView>(block);
  for (BlockSlot& input : view->inputs) {
    const auto* field = dynamic_cast<const ChoiceField*>(input.field.Get());
    const auto options = field ? field->Options() : std::vector<ChoiceField::Option>();
    if (!options.empty()) input.value = options[0].value;
  }
  if (BlockSlot* whom = view->Input("audience")) whom->value = audience;
  if (BlockSlot* wait = view->Input("wait")) wait->value = "Don't wait";
  for (const char* seconds : {"dur", "time", "s"}) {
    if (BlockSlot* lasts = view->Input(seconds)) lasts->value = "0.1";
  }
  return view->Write();
}

// All that can stand within a script, but for those that end it, its page or the session.
inline Blocks Commands(const char* audience = "All users connected") {
  Blocks all;
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    const std::string& id = block->blockId;
    const bool within = block->output.empty() && block->connection & Connection::Top;
    if (within && block->connection & Connection::Bottom && !id.starts_with("control_") && !id.starts_with("pages_") &&
        id != "score_end" && id != "action_delete_object")
      all.push_back(Of(*block, audience));
  }
  return all;
}

// All that tell something of the space or of people.
inline Blocks Values() {
  Blocks all;
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    if (!block->output.empty() && !block->blockId.starts_with("operators_")) all.push_back(Of(*block));
  }
  return all;
}

// What these tell here and now, by their names. `until` goes on with the program.
inline std::map<std::string, std::string> Told(const Blocks& values,
                                               const std::function<bool(const std::function<bool()>&)>& until) {
  TestPage page;
  Blocks row;
  std::map<std::string, std::string> all;
  for (const UnifiedBlock& value : values) {
    page.Add(value.Type);
    row.push_back(Block("variables_set_variable", {{"variable", value.Type}, {"value", value}}));
    all[value.Type];
  }
  const RoomPlayer* me = Quelt::Creator::QueltCreatorNet::Me();
  const Task<> told = page.SetOff(std::move(row), me ? me->actor : 0);
  until([&] { return told.Done(); });
  for (auto& [name, told] : all) told = page.context->PageVariables->GetVariableByKey(name)->AsText();
  return all;
}

}  // namespace ChosenBlocks
