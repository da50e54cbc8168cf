/*
 * Shows a message in place of the cards, chosen by a state that is asked for in every late frame.
 * Words are written only when that state changes, while the place above a shelf is worked out anew
 * each frame. States from Offline on count as failures: they offer the button to load again, which
 * is also pressed when the lobby is entered.
 */
#include "app/home/lists/ListMessage.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/network/Multiplayer.h"
#include "engine/interface/controls/Control.h"

using namespace Quelt::UI;

// Rows that are switched off don't count, and without any content the answer is no.
bool ListMessage::HasCards(const Node* content) {
  auto rows = content ? content->children() : std::span<Node* const>{};
  return std::any_of(rows.begin(), rows.end(), [](Node* row) { return row->active(); });
}

void ListMessage::OnCreate() { Multiplayer::Client().LobbyEntered.Listen(this, &ListMessage::HearLine); }

void ListMessage::HearLine() {
  if (said_ >= Offline && again && again->shown()) again->Get<Button>()->Press();
}

void ListMessage::OnEnable() {
  // Forgets what was said, so that the next late frame writes the message again even if the state
  // is the same as before.
  said_ = Silent;
  if (message) message->SetActive(false);
}

void ListMessage::OnLateFrame() {
  if (State state = now(); state != said_) {
    said_ = state;
    Say();
  }
  // Outside the test for a change, since the heights can change while the state doesn't.
  if (said_ == NoSpaces && instead) StandAbove(*instead->Get<Box>());
}

// On a low screen, some of the words give way.
void ListMessage::StandAbove(const Box& shelf) {
  constexpr float All = 200, WithoutPicture = 96, Gap = 16;
  // With a height of 600 and a shelf up to 450, 150 remain: the picture goes and the body stays.
  // With a shelf up to 520 only 80 remain, so the body goes too, and the title moves to `beside`
  // if that is set.
  const float foot = shelf.offsetMax().y, room = node().Get<Box>()->height() - foot;
  message->Get<Box>()->SetAnchors({0.5f, 0}, {0.5f, 1}).SetOffsetMin({-280, foot + Gap}).SetOffsetMax({280, Gap});
  icon->node().parent()->SetActive(room >= All);
  body->node().SetActive(room >= WithoutPicture);
  const bool inHead = beside && room < WithoutPicture;
  message->SetActive(!inHead);
  if (inHead && beside->text() != title->text()) beside->SetText(title->text());
}

void ListMessage::Say() {
  // Must come before the new title is set, as the old one tells whether the text in `beside` came
  // from here.
  if (beside && beside->text() == title->text()) beside->SetText("");
  struct Words {
    std::string_view icon, title, body;
  };
  // said_ is the index, so the rows must keep the order of ListMessage::State.
  constexpr Words All[] = {{},
                           {"meeting_room", "browse.empty", "browse.empty.body"},
                           {"meeting_room", "browse.noScenes", "browse.noScenes.body"},
                           {"meeting_room", "worlds.none", "worlds.none.body"},
                           {"search_off", "browse.nothingFound", "browse.nothingFound.body"},
                           {"cloud_off", "browse.failed", "common.offline"},
                           {"cloud_off", "browse.failed", "login.error.service"},
                           {"cloud_off", "browse.scenes.failed", "common.offline"},
                           {"cloud_off", "browse.scenes.failed", "login.error.service"},
                           {"cloud_off", "worlds.failed", "common.offline"},
                           {"cloud_off", "worlds.failed", "login.error.service"}};
  message->SetActive(said_ != Silent);
  if (again) again->SetActive(said_ >= Offline);
  if (instead) {
    instead->SetActive(said_ == NoSpaces);
    // Undoes the placement of StandAbove, which runs after this and sets it again for NoSpaces.
    message->Get<Box>()->SetAnchors({0.5f, 0.7f}).SetSize({560, 240}).SetAnchoredPosition({0, 0});
  }
  if (said_ == Silent) return;
  // StandAbove may have hidden the picture, and below the body, for an earlier state.
  icon->node().parent()->SetActive(true);
  QueltIconSprites::Set(icon.Get(), All[said_].icon);
  LocalizedText::Say(title.Get(), All[said_].title);
  body->node().SetActive(true);
  LocalizedText::Say(body.Get(), All[said_].body);
}
