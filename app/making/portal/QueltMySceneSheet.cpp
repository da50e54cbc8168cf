/*
 * Builds a side sheet on a list view once, then fills it for whichever scene is shown. shown_
 * holds that scene's number and drives the rest: Show sets it and Hide clears it before both call
 * Open, which shows or hides the sheet and has MarkCard highlight the matching card. The two
 * buttons end in Join, which closes the sheet and hands the number to SceneJoiner.
 */
#include "app/making/portal/QueltMySceneSheet.h"

#include "app/backend/client/ApiConnection.h"
#include "app/home/lists/DetailLines.h"
#include "app/home/lists/HomeParts.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/widgets/InLine.h"
#include "app/making/portal/MySceneLister.h"
#include "app/making/sharing/SceneJoiner.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

QueltMySceneSheet* QueltMySceneSheet::For(Node* view) {
  if (!view) return nullptr;
  // Need and the test of sheet_ make this callable any number of times: the parts are built on the
  // first call alone.
  auto& sheet = view->Need<QueltMySceneSheet>();
  if (!sheet.sheet_) sheet.Build();
  return &sheet;
}

void QueltMySceneSheet::Build() {
  HomeParts::Sheet sheet = HomeParts::BuildSheet(node());
  sheet_ = sheet.node;
  spinner_ = sheet.spinner;
  cover_ = sheet.cover;
  title_ = sheet.title;
  ScrollView& about = Factory::ScrollView(sheet.column, "About");
  Factory::Size(about.node(), -1, 100, -1, 1);
  about.SetVerticalBar(about.verticalBar(), ScrollView::Bars::WhenNeededBeside, 4);
  about.node().Add<BarInMargin>();
  Factory::Column(about.content()->node(), 0);
  about_ = Factory::Text(*about.content(), "Description", TextRole::Body);
  about_->SetTags(false);
  Box& ways = Factory::Rect(sheet.column, "WaysIn");
  Factory::Column(ways, 10);
  auto way = [&](std::string name, std::string_view key, ButtonVariant variant, char32_t glyph, bool together) {
    QueltButton& button = Factory::Button(ways, std::move(name), key, variant, ControlSize::Large, glyph);
    Factory::FillWidth(button);
    // Takes together by value, since the click comes long after Build and its locals are gone.
    button.clicked.Listen({this, [this, together] { Join(together); }});
  };
  way("Solo", "browse.solo", ButtonVariant::Secondary, 0xF0D3, false);
  way("Together", "browse.together", ButtonVariant::Primary, 0xF233, true);
  sheet.close.clicked.Listen(this, &QueltMySceneSheet::Hide);
  // Not each view has this button; create_ then stays empty and Open passes over it.
  if (const Node* create = node().Child("Head/levels.create")) create_ = create->Get<QueltButton>();
  sheet.node.SetActive(false);
  sheet.node.Add<QueltHoldsFocus>().escape = {this, &QueltMySceneSheet::Hide};
  node().Add<RoomForSheet>([&](RoomForSheet& room) {
    room.sheet = sheet.node;
    for (std::string_view name : {"Cards", "Head"}) {
      if (Node* part = node().Child(name)) room.beside.emplace_back(part->Get<Box>());
    }
  });
}

void QueltMySceneSheet::Show(const TPScene& scene) {
  // Has to be set before Open, whose MarkCard compares the cards with it. A scene without a number
  // gives an empty string, so no card is marked and Join enters nothing.
  shown_ = scene.Id.value_or("");
  QueltChatWords::Typed(title_.Get(), scene.Titre.value_or(""));
  DetailLines::Said(about_.Get(), DetailLines::About(scene.Description.value_or(""), scene.Titre.value_or("")));
  if (ApiConnection::Instance)
    ApiConnection::Instance->getCachedImage(scene.Image.value_or(""), cover_.Get(), spinner_.Get());
  sheet_->SetIndex(INT32_MAX);
  Open(true);
}

void QueltMySceneSheet::Hide() {
  // Cleared first, so that MarkCard inside Open takes the mark off every card.
  shown_.clear();
  Open(false);
}

// Whoever has chosen a scene enters it next; otherwise they make a new one.
void QueltMySceneSheet::Open(bool open) {
  if (sheet_) sheet_->SetActive(open);
  MarkCard();
  if (create_) create_->SetVariant(open ? ButtonVariant::Secondary : ButtonVariant::Primary);
}

void QueltMySceneSheet::MarkCard() {
  for (SceneElement* card : node().AllBelow<SceneElement>()) {
    // The test for an empty shown_ keeps a card whose number is empty from being marked while the
    // sheet is closed. Each card is set either way, so calling this again is harmless.
    const bool told = !shown_.empty() && card->sceneData && card->sceneData->Id == shown_;
    Creator::ShowChosen(card->node(), told);
  }
}

void QueltMySceneSheet::Join(bool together) {
  // Copied before Hide, which empties shown_.
  const std::string scene = shown_;
  Hide();
  if (!scene.empty() && SceneJoiner::instance) SceneJoiner::instance->JoinOwnScene(scene, together);
}

}  // namespace Quelt::UI
