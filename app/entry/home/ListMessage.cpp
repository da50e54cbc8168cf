/*
 * Decides once a frame, after the lists have been updated, what to say in place of missing cards.
 * Now derives a state from the list and its visible rows, and Say changes the texts and buttons
 * only when that state differs from the last one. OnEnable sets both back to silence, so that they
 * agree again.
 */
#include "app/entry/home/ListMessage.h"

#include "app/entry/backend/ApiConnection.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"

using namespace Quelt::UI;

void ListMessage::OnEnable() {
  said_ = Silent;
  if (message) message->SetActive(false);
}

ListMessage::State ListMessage::Now() const {
  // Rows that are switched off don't count: content with nothing but those is empty.
  auto any = [](const Ref<Node>& content) {
    auto rows = content ? content->children() : std::span<Node* const>{};
    return std::any_of(rows.begin(), rows.end(), [](Node* row) { return row->active(); });
  };
  if (!list || list->Loading() || ApiConnection::LoginRefused()) return Silent;
  if (list->InScenes()) return any(list->sceneTpContent) ? Silent : list->Searching() ? NothingFound : NoScenes;
  if (any(list->tpSpawnContent)) return Silent;
  // Reached only without visible cards, so a failed load says nothing while cards still stand
  // there.
  if (list->CouldNotLoad()) return list->Offline() ? Offline : Failed;
  return list->Searching() ? NothingFound : Empty;
}

void ListMessage::OnLateFrame() {
  if (State now = Now(); now != said_) {
    said_ = now;
    Say();
  }
}

void ListMessage::Say() {
  struct Words {
    std::string_view icon, title, body;
  };
  // Indexed by State, so the rows must keep the order of the enum. The first, empty one belongs to
  // Silent, which returns before any text is set.
  constexpr Words All[] = {{},
                           {"meeting_room", "browse.empty", "browse.empty.body"},
                           {"search_off", "browse.nothingFound", "browse.nothingFound.body"},
                           {"meeting_room", "browse.noScenes", "browse.noScenes.body"},
                           {"cloud_off", "browse.failed", "common.offline"},
                           {"cloud_off", "browse.failed", "login.error.service"}};
  message->SetActive(said_ != Silent);
  if (again) again->SetActive(said_ == Offline || said_ == Failed);
  if (instead) instead->SetActive(said_ == Empty);
  if (said_ == Silent) return;
  QueltIconSprites::Set(icon.Get(), All[said_].icon);
  LocalizedText::Say(title.Get(), All[said_].title);
  LocalizedText::Say(body.Get(), All[said_].body);
}
