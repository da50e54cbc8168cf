/*
 * Answers quick questions about the open room at once, from what the app already holds, and
 * changes nothing. Answer chooses by the question's word and puts the result under a key of its
 * own; rays and elements are handed on to AgentSight, pages to AgentPages. Lists of objects and
 * values are cut at a fixed length, so that a large scene can't make an answer grow without end.
 */
#include "app/links/agents/AgentStatus.h"

#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/links/agents/AgentPages.h"
#include "app/links/agents/AgentSight.h"
#include "app/network/Multiplayer.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/scene/SceneMaker.h"

namespace Quelt::Mcp {

// The device's number is the index into Names, so the names must stay in the order of that enum.
// Until there is a DeviceManager the answer is "PC".
std::string AgentStatus::Device() {
  constexpr const char* Names[] = {"PC", "VR", "MOBILE", "AUTO"};
  return DeviceManager::Instance ? Names[DeviceManager::Instance->myDevice] : Names[DeviceManager::PC];
}

Json AgentStatus::Answer(const std::string& what, const Json& question) {
  if (what == "players") return {{"players", Players()}};
  if (what == "objects") return {{"players", Players()}, {"objects", Objects()}};
  if (what == "pages") return {{"running", AgentPages::Running()}};
  if (what == "blocks") return {{"blocks", Blocks()}};
  if (what == "values") return {{"values", Values(TextOf(question, "provider"), TextOf(question, "linked"))}};
  if (what == "status") return Status();
  if (what == "probe") return AgentSight::Probe(PartOf(question, "rays"));
  if (what == "elements") return AgentSight::Elements(question);
  return nullptr;
}

Json AgentStatus::Players() {
  Json all = Json::array();
  if (const JoinedRoom* room = Multiplayer::Client().room()) {
    for (const auto& [actor, player] : room->players) all.push_back({{"actor", actor}, {"name", player->nickname}});
  }
  return all;
}

Json AgentStatus::Objects() {
  Json all = Json::array();
  for (const RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    // The list ends at 1000 elements, and nothing in the answer says that it was cut.
    if (all.size() == MostObjects) break;
    all.push_back({{"id", element->objectApiID},
                   {"name", element->myName},
                   {"kind", element->mytype},
                   {"pos", AgentSight::Round(element->node().position())},
                   {"size", AgentSight::SizeOf(*element)},
                   {"active", element->node().shown()}});
  }
  return all;
}

Json AgentStatus::Blocks() {
  Json all = Json::array();
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    if (!block->blockId.empty()) all.push_back(block->blockId);
  }
  return all;
}

Json AgentStatus::Values(const std::string& provider, const std::string& linked) {
  const DropdownList* list = DynamicDropdownRegistry::Get(provider);
  // Null means that there is no such provider, while an empty array means that it has nothing to
  // offer now.
  if (!list) return nullptr;
  Json all = Json::array();
  // A list that depends on another choice goes first, and it alone gets to see linked. A list with
  // neither function gives no options.
  const auto options = list->optionsFor ? list->optionsFor(linked)
                       : list->options  ? list->options()
                                        : DropdownList::Options();
  for (const std::string& value : options) {
    if (all.size() == MostValues) break;
    // The words are found in the same order as the options; without a function for them, the value
    // itself is shown.
    all.push_back({{"value", value},
                   {"words", list->sayFor ? list->sayFor(value, linked)
                             : list->say  ? list->say(value, "")
                                          : value}});
  }
  return all;
}

Json AgentStatus::Status() {
  Json status = {{"device", Device()}, {"platform", Platform}, {"scene", nullptr},
                 {"title", nullptr},   {"people", 0},          {"me", nullptr}};
  const JoinedRoom* room = Multiplayer::Client().room();
  const SceneMaker* maker = SceneMaker::Instance.Get();
  // Until the room is joined and its scene fully loaded, the answer keeps its defaults: device and
  // platform are told, people is 0 and the rest null.
  if (!room || !maker || !maker->IsSceneFullyLoaded) return status;
  // A scene id of 0 counts as none and leaves null; any other goes out as text, 42 as "42".
  if (const int scene = TPSaver::SceneId()) status["scene"] = std::to_string(scene);
  if (const SceneData* data = SceneData::instance.Get()) status["title"] = data->sceneName;
  status["people"] = room->players.size();
  if (const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get()) status["me"] = AgentSight::Me(me->node());
  return status;
}

}  // namespace Quelt::Mcp
