/*
 * Asks the backend who may enter and edit a scene, and adds the answer to a sheet that is already
 * on show. The hint gets a stricter text and the code is hidden where it doesn't suffice; then
 * comes a card with a row for each editor. A row's button leads to TakeBack, which removes the row
 * only after the backend has agreed. Both requests can outlast the sheet, so nodes are held as
 * Refs and tested after each wait.
 */
#include "app/making/sharing/SceneAccess.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/records/Replies.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Share {

using Approval::QueltSceneVisibility;
using Creator::CreatorUI;
using UI::ButtonVariant;
using UI::ColorRole;
using UI::ControlSize;
using UI::QueltLoc;
using UI::TextRole;
using Factory = UI::QueltUIFactory;

void SceneAccess::AddTo(Node& body, ::Label& hint, int scene) {
  if (scene > 0) Load(Ref(&body), Ref(&hint), scene).Forget();
}

// Only the owner is told: for everybody else the answer is an error.
Task<> SceneAccess::Load(Ref<Node> body, Ref<::Label> hint, int scene) {
  const auto reply =
      co_await QueltCreatorApi::Get<::Reply<Access>>("/ScenePermissions/access/" + std::to_string(scene));
  if (!reply || !reply->data || !body || !hint) co_return;
  const Access& access = *reply->data;
  // Private goes before protected: a scene that is both gets the private text. One that is neither
  // keeps the text that the hint came with.
  if (access.visibility == QueltSceneVisibility::ScenePrivate)
    UI::LocalizedText::Say(hint.Get(), "share.hint.private");
  else if (access.isProtected)
    UI::LocalizedText::Say(hint.Get(), "share.hint.password");
  // There, the code alone lets nobody in.
  Node* code = hint->node().parent()->Child("share.code");
  if (code) code->SetActive(access.visibility != QueltSceneVisibility::ScenePrivate && !access.isProtected);
  if (access.editors.empty()) co_return;
  Box& card = CreatorUI::Card(*body, "Editors", ColorRole::SurfaceSunken, 14, 16);
  CreatorUI::Overline(card, "share.editors");
  Node* place = &card.node();
  // Two editors stand directly on the card; from three on, the rows go into a scrolling list of
  // fixed height.
  if (access.editors.size() > UnscrolledEditors) {
    CreatorUI::List list = CreatorUI::Scroll(card, "List");
    Factory::Size(list.view, -1, EditorsHeight, 1);
    place = &list.content.node();
  }
  for (const Editor& editor : access.editors) AddEditor(*place, card, editor, scene);
}

void SceneAccess::AddEditor(Node& list, Node& card, const Editor& editor, int scene) {
  Box& row = CreatorUI::Row(list, "Editor_" + std::to_string(editor.id), 12, 44);
  ::Label& name = CreatorUI::Words(row, editor.name, TextRole::BodySmall, ColorRole::TextPrimary);
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, 0, -1, 1);
  CreatorUI::Button(row, "share.editors.remove", ButtonVariant::Secondary, "",
                    {&row, [place = Ref(&row.node()), all = Ref(&card), editor,
                            scene] { TakeBack(place, all, editor, scene).Forget(); }},
                    ControlSize::Small);
}

Task<> SceneAccess::TakeBack(Ref<Node> row, Ref<Node> card, Editor editor, int scene) {
  const auto reply =
      co_await QueltCreatorApi::Post<Json>("/ScenePermissions/revoke", Json{{"sceneId", scene}, {"userId", editor.id}});
  if (!reply) co_return UI::QueltToasts::ShowKey("admin.permission.revokeFailed", UI::ToastKind::Error);
  UI::QueltToasts::Show(QueltLoc::Get("admin.permission.revoked", {editor.name}), UI::ToastKind::Success);
  if (!row || !card) co_return;
  // Each row has one button, so the buttons below the parent count the rows, this one included.
  // They are counted before anything is destroyed: 2 means that another editor remains and only
  // the row goes, 1 that the whole card goes, title included.
  const bool isLast = row->parent()->AllBelow<UI::QueltButton>().size() == 1;
  Destroy(isLast ? *card : *row);
}

}  // namespace Quelt::Share
