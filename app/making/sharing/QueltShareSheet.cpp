/*
 * Shows the link, and the code if there is one, of a scene or space, with buttons to copy them.
 * Open sends a space of kind SpaceTp through LoadScenes, which offers its scenes to pick from,
 * while other targets go directly to Fetch and then Show. The pages replace each other in one
 * modal body. The counter ask_ ties each request to the page that started it, so late answers are
 * dropped. The target first opened stays in opened_ and lends its picture to scenes that have
 * none.
 */
#include "app/making/sharing/QueltShareSheet.h"

#include "app/backend/access/QueltSceneApproval.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/making/sharing/QueltSceneDetails.h"
#include "app/making/sharing/SceneAccess.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Share {

using namespace Creator;
using Factory = UI::QueltUIFactory;

namespace {
PerRun<Own<QueltShareSheet>> shareSheet;
}

void QueltShareSheet::Open(const ShareTarget& target) {
  Close();
  auto sheet = Make<QueltShareSheet>();
  shareSheet = sheet;
  sheet->opened_ = target;
  sheet->modal_ = CreatorUI::MakeModal("QueltShare", "share.title", Width, 0, true, Order);
  CreatorModal& modal = *sheet->modal_;
  modal.Closing.Listen(Action<>(&QueltShareSheet::Close));
  modal.About(target.title);
  CreatorUI::Spring(*modal.footer);
  CloseButton(*modal.footer, Action<>(&QueltShareSheet::Close));
  modal.Show(true);
  if (target.kind == ShareKind::SpaceTp)
    sheet->LoadScenes().Forget();
  else
    sheet->Fetch(target).Forget();
}

void QueltShareSheet::OpenHere() {
  if (auto here = ShareTarget::Here()) return Open(*here);
  UI::QueltToasts::ShowKey("share.error.nothing", UI::ToastKind::Warning);
}

// The slot is emptied before the modal is let go; with no sheet open, LetGo receives null.
void QueltShareSheet::Close() { CreatorModal::LetGo(std::exchange(*shareSheet, nullptr), &QueltShareSheet::modal_); }
bool QueltShareSheet::IsOpen() { return *shareSheet && (*shareSheet)->modal_->IsShown(); }

void QueltShareSheet::Busy(std::string_view key) {
  CreatorUI::Clear(*modal_->body);
  CreatorUI::Label(*modal_->body, key, TextRole::Body, ColorRole::TextMuted);
}

void QueltShareSheet::Failed(std::string_view key, const Action<>& again) {
  CreatorUI::Clear(*modal_->body);
  CreatorUI::Label(*modal_->body, key, TextRole::Body, ColorRole::Danger).SetWrap(true);
  Box& row = CreatorUI::Row(*modal_->body, "Retry", 8);
  CreatorUI::Button(row, "common.retry", ButtonVariant::Secondary, "refresh", again, ControlSize::Small);
}

// ---- the scenes of a space

Task<> QueltShareSheet::LoadScenes() {
  const Ref<QueltShareSheet> self(this);
  // Each new page raises the number. If a fetch took 2 and going back to the list made it 3, the
  // answer to 2 no longer matches and is ignored.
  const int asked = ++ask_;
  Busy("share.loadingScenes");
  const Action<> again(this, [this] { LoadScenes().Forget(); });
  TPScene wanted;
  wanted.Id = opened_.id;
  auto reply = co_await QueltCreatorApi::Post<TPSceneTemplate>("/scenes/getAll", wanted);
  // The order matters: ask_ is a member and may be read only while the sheet still exists.
  if (!self || asked != ask_) co_return;
  if (!reply) {
    Log::Warning("[QueltShareSheet] Scenes of space " + opened_.id + ": " + reply.why);
    co_return Failed("share.error.offline", again);
  }
  // A good reply without a list counts as an empty space, which shows the empty message and no
  // retry button.
  scenes_ = reply->data.value_or(std::vector<TPScene>{});
  // Scenes without an id go before the count, so a space with one usable scene out of two opens
  // that scene directly.
  std::erase_if(scenes_, [](const TPScene& scene) { return scene.Id.value_or("").empty(); });
  if (scenes_.size() == 1)
    Fetch(ShareTarget::Scene(scenes_.front())).Forget();
  else
    ShowScenes();
}

void QueltShareSheet::ShowScenes() {
  // Coming back from a link that is still loading, this makes its answer stale; otherwise it would
  // replace the list.
  ++ask_;
  WayBack::ToPage(*modal_);
  Node& body = *modal_->body;
  CreatorUI::Clear(body);
  if (scenes_.empty())
    return (void)CreatorUI::Label(body, "share.empty", TextRole::Body, ColorRole::TextSecondary).SetWrap(true);
  CreatorUI::Label(body, "share.pick", TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true);
  Node* place = &CreatorUI::Column(body, "Scenes", 6).node();
  // Only a longer list gets a scroll view of fixed height; both columns then go into its content
  // instead.
  if (scenes_.size() > UnscrolledScenes) {
    CreatorUI::List list = CreatorUI::Scroll(*place, "List");
    Factory::Size(list.view, -1, ScenesBoxHeight, 1);
    list.content.node().Get<ColumnLayout>()->SetSpacing(6);
    place = &list.content.node();
  }
  const auto [left, right] = Halves::In(*place);
  // Even positions go left and odd ones right, so five scenes fill the halves as 0, 2, 4 and 1, 3
  // and read row by row.
  for (size_t i = 0; i < scenes_.size(); ++i) AddScene(i % 2 ? right : left, scenes_[i]);
}

void QueltShareSheet::AddScene(Node& list, const TPScene& scene) {
  const ShareTarget target = ShareTarget::Scene(scene);
  QueltButton& row = CreatorUI::Button(list, "link.thisScene", ButtonVariant::Secondary, "",
                                       {this, [this, target] {
                                          // The way back is set on picking from the list; a sole
                                          // scene that opens by itself has no list to return to.
                                          WayBack::ToPage(*modal_, "share.back", {this, &QueltShareSheet::ShowScenes});
                                          Fetch(target).Forget();
                                        }});
  row.node().name = "Scene_" + target.id;
  row.node().Get<RowLayout>()->SetPadding({8, 16, 0, 0}).SetSpacing(12).SetAlign(Align::MiddleLeft);
  Factory::FillWidth(row);
  Factory::Size(row, -1, 64);
  Image& frame = Factory::Panel(row, "Thumb", ColorRole::SurfaceSunken, 8);
  frame.pointerTarget = false;
  Factory::Size(frame, 80, 50, 0);
  // The button made its label first, so the picture is moved to the label's place to stand in
  // front of it.
  frame.node().SetIndex(row.label->node().index());
  CreatorPicture::Show(frame, target.imageUrl.empty() ? opened_.imageUrl : target.imageUrl,
                       {.icon = 20, .longest = 160, .covers = true});
  row.label->SetTags(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle);
  Factory::Size(*row.label, 0, -1, 1);
  if (!target.title.empty()) {
    // The localized text would put its own words back over the title, so it goes first. A scene
    // without a title keeps those words.
    DestroyNow(*row.label->node().Get<UI::LocalizedText>());
    row.label->SetText(target.title);
  }
  if (target.code.empty()) return;
  CreatorUI::Words(row, Text::Upper(target.code), TextRole::Caption, ColorRole::TextMuted)
      .SetWrap(false)
      .SetLetterSpacing(4);
}

// ---- a link

Task<> QueltShareSheet::Fetch(ShareTarget target) {
  const Ref<QueltShareSheet> self(this);
  const int asked = ++ask_;
  // The target was taken by value because this clears the body, and with it the row or retry
  // button whose listener passed it in.
  Busy("share.loading");
  const QueltShareLinks::Answer answer = co_await QueltShareLinks::Get(target);
  if (!self || asked != ask_) co_return;
  if (answer.link) co_return Show(target, *answer.link);
  // Trying again calls Fetch anew with the same target, and so under a new number.
  Failed(answer.problem, {this, [this, target] { Fetch(target).Forget(); }});
}

void QueltShareSheet::CopyRow(Node& body, std::string_view titleKey, const std::string& text,
                              std::string_view buttonKey, bool large) {
  Box& card = CreatorUI::Card(body, std::string(titleKey), ColorRole::SurfaceSunken, 14, 16);
  CreatorUI::Overline(card, titleKey);
  Box& row = CreatorUI::Row(card, "Row", 12, 44);
  Label& words = CreatorUI::Words(row, text, large ? TextRole::Title : TextRole::BodySmall,
                                  large ? ColorRole::TextPrimary : ColorRole::TextSecondary);
  words.SetWrap(false).SetOverflow(Overflow::Ellipsis).SetLetterSpacing(large ? 12 : 0);
  Factory::Size(words, 0, -1, 1);
  QueltButton& copy = CreatorUI::Button(row, buttonKey, large ? ButtonVariant::Secondary : ButtonVariant::Primary,
                                        "content_copy", {}, ControlSize::Small);
  // Attached after the button is made, because the listener changes that very button. Its label
  // and picture turn to "copied" only when the clipboard took the text.
  copy.clicked.Listen({&copy, [made = &copy, text] {
                         if (!UI::QueltClipboard::Copy(text))
                           return UI::QueltToasts::ShowKey("share.copyFailed", UI::ToastKind::Warning);
                         UI::LocalizedText::Say(made->label.Get(), "share.copied");
                         made->ShowPicture("check");
                       }});
}

void QueltShareSheet::Show(const ShareTarget& target, const ShareLink& link) {
  CreatorUI::Clear(*modal_->body);
  const auto [first, body] = Halves::In(*modal_->body);
  const std::string& picture = target.imageUrl.empty() ? opened_.imageUrl : target.imageUrl;
  Image& frame = Factory::Panel(first, "Picture", ColorRole::SurfaceSunken, 14);
  Factory::Size(frame, -1, PictureHeight, 1);
  // A hidden frame also tells AddDetails that a picture is still wanted.
  frame.node().SetActive(!picture.empty());
  if (!picture.empty()) CreatorPicture::Show(frame, picture, {.icon = 40, .covers = true});
  // The modal already carries the title of what was opened, so only a differing one is repeated
  // here.
  if (target.title != opened_.title) CreatorUI::Words(body, target.title, TextRole::BodyStrong).SetWrap(true);
  if (!link.code.empty()) CopyRow(body, "share.code", link.code, "share.copyCode", true);
  CopyRow(body, "share.link", link.url, "share.copyLink", false);
  ::Label& hint = CreatorUI::Hint(body, link.isFallback ? "share.hint.fallback" : "share.hint");
  const bool isScene = target.kind == ShareKind::Scene;
  // A scene has its number as text in id, other kinds carry it in sceneId. Text that is no number
  // becomes 0, for which no details are fetched.
  SceneAccess::AddTo(first, hint, isScene ? Numbers::ParseInt(target.id).value_or(0) : target.sceneId);
  // Scenes loaded for the list already tell whether they are listed, which spares a request.
  // Everything else, a scene opened directly included, ends at end() and has its details fetched.
  const auto known = isScene ? std::ranges::find(scenes_, target.id, &TPScene::Id) : scenes_.end();
  if (known == scenes_.end())
    AddDetails(isScene ? Numbers::ParseInt(target.id).value_or(0) : target.sceneId, frame.node()).Forget();
  else if (!Approval::QueltSceneApproval::IsListed(*known))
    SayNotListed();
}

Task<> QueltShareSheet::AddDetails(int scene, Ref<Node> frame) {
  const Ref<QueltShareSheet> self(this);
  // Read but not raised: this only adds to the page on show, and goes stale as soon as another
  // page takes over.
  const int asked = ask_;
  const std::optional<TPMinified> details = co_await QueltSceneDetails::Get(scene);
  // A failure stays silent, as the link is on show and works without these details.
  if (!self || asked != ask_ || !details) co_return;
  // A picture that is already there is kept; the one from the details only fills a hidden frame.
  if (const std::string picture = details->Image.value_or(""); frame && !frame->active() && !picture.empty()) {
    CreatorPicture::Show(*frame, picture, {.icon = 40, .covers = true});
    frame->SetActive(true);
  }
  // A missing approval status adds no note; only a known status other than approved does.
  if (details->ApprovalStatus && *details->ApprovalStatus != Approval::QueltSceneApproval::Approved) SayNotListed();
}

void QueltShareSheet::SayNotListed() {
  Box& note = CreatorUI::Card(*modal_->body, "NotListed");
  CreatorUI::Edge(note, CreatorUI::Alpha(CreatorUI::C(ColorRole::Warning), 0.7f), 1);
  CreatorUI::Label(note, "approval.share.note", TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true);
}

}  // namespace Quelt::Share
