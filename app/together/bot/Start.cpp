/*
 * Makes the chat-bot known once loading is done: its record kind, its toolbox tile, and its say in
 * whether a navigation mesh is asked for.
 */
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/space/elements/QueltRecords.h"
#include "app/together/bot/ChatBotManager.h"
#include "engine/scene/Program.h"

using Quelt::Creator::CreatorEdit;

namespace {

Task<Ref<RuntimeMadeObject>> PlaceBot(CreatorEdit::Spot spot) {
  // The half turn makes the bot look back against the spot's heading: 90 becomes 270.
  const Ref<RuntimeMadeObject> made =
      co_await QueltRecords::Create(ChatBotManager::Kind, Record::ToTree(ChatBotBlock(), Record::Blocks),
                                    ChatBotManager::Name, spot.place, Quaternion::Around(Up, spot.heading + 180));
  // Without a made object nothing is selected, and the caller gets the empty reference.
  if (made) CreatorEdit::SelectNew(made).Forget();
  co_return made;
}

}  // namespace

void StartTogetherBot(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<ChatBotManager>(ChatBotManager::Kind);
    ToolboxTiles::Add({.id = "chatbot", .icon = "smart_toy", .key = "chatbot.tile", .place = &PlaceBot});
    Quelt::Creator::QueltNavMesh::AskedFor->Add(&BotFollow::AnyFollows);
  });
}
