/*
 * Runs the window in which one motion is edited, with a preview beside a page of fields. The open
 * document holds the state: the fields write into it, Play reads it again for the preview, and
 * ShowLength or Fill brings the page up to date. When the document reports that it was replaced,
 * preview and page are both renewed. Closing starts the save, hides the window and then tells the
 * listeners.
 */
#include "app/activity/motions/MotionStudio.h"

#include "app/activity/motions/MotionForm.h"
#include "app/activity/motions/MotionsSection.h"
#include "app/activity/motions/QueltMotionPreview.h"
#include "app/activity/motions/QueltTrimBar.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/LitStage.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

std::string MotionStudio::Seconds(float seconds) {
  return QueltLoc::Get("motions.seconds", {UI::QueltNumbers::Say(seconds, "0.#")});
}

QueltMotionPreview& MotionStudio::AddPerson(Node& stage, Vector2 size) {
  // The film has twice the size in each direction: {440, 800} is drawn with 880 by 1600 pixels.
  QueltMotionPreview& person =
      QueltMotionPreview::Make(stage, static_cast<int>(size.x) * 2, static_cast<int>(size.y) * 2);
  ::Label& turn = CreatorUI::Label(stage, "motions.turn", TextRole::Caption);
  // The theme has to let go of the colour, or it could replace the ink set next.
  turn.node().Get<UI::QueltThemedText>()->manageColor = false;
  turn.SetColor(LitStage::Ink);
  turn.pointerTarget = false;
  CreatorUI::Loose(turn.node());
  turn.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 10}).SetSize({300, 18});
  turn.SetAlign(AlignX::Center, AlignY::Middle);
  return person;
}

::Label& MotionStudio::Fact(Node& parent, std::string_view key, const std::string& value) {
  return CreatorUI::Words(CreatorUI::LabelledRow(parent, key, MotionForm::LabelWidth), value, TextRole::BodySmall);
}

Own<MotionStudio> MotionStudio::Open(MotionDef motion) {
  // The order matters: BuildWindow makes the document and the preview that the next steps use, and
  // the window is shown once its page is filled.
  auto studio = Make<MotionStudio>();
  studio->BuildWindow();
  studio->document_->Open(std::move(motion));
  studio->Play();
  studio->Fill();
  studio->window_->Show(true);
  return studio;
}

void MotionStudio::BuildWindow() {
  constexpr Vector2 Portrait{440, 800};
  using Item = QueltContextMenu::Item;
  window_ = Studio::Make("QueltMotionStudio", {.backKey = "motions.library.title", .list = false, .detailsWidth = 440});
  window_->Closing.Listen(this, &MotionStudio::Close);
  window_->SetMore([]() -> std::vector<Item> {
    return {Item::Keyed("list.duplicate", "library_add",
                        Action<>([] { MotionsSection::Current().DuplicateOpen().Forget(); })),
            Item::Line(),
            Item::Keyed("common.delete", "delete", Action<>([] { MotionsSection::Current().DeleteOpen().Forget(); }),
                        true)};
  });
  document_ = Make<Document>(QueltAnimations::Library(), *window_, "motions.");
  document_->Replaced.Listen(this, [this] {
    Play();
    Fill();
  });
  Box& place = window_->Portrait();
  LitStage::Under(place);
  preview_ = AddPerson(place, Portrait);
  page_ = window_->Page(720);
}

void MotionStudio::Close() {
  document_->Save().Forget();
  window_->Show(false);
  Closed();
}

void MotionStudio::Play() {
  // An entry that can't be read leaves the preview with what it played before.
  if (const auto entry = QueltAnimations::Read(document_->now())) preview_->Play(entry);
}

// ---- the page

void MotionStudio::Fill() { CreatorUI::Refill(*page_, {this, &MotionStudio::Build}); }

void MotionStudio::Build() {
  ShowName();
  const auto entry = QueltAnimations::Read(document_->now());
  if (!entry) return;
  // A new trim restarts the preview and renews just the length. Filling the page again would
  // replace the very bar that reports it.
  QueltTrimBar::Make(*page_, entry->length, {entry->trimStart, entry->End()}, *preview_,
                     {this, [this](QueltTrimBar::Part part) {
                        Do([&](MotionDef& open) { open.settings.trim = {part.from, part.to}; });
                        Play();
                        ShowLength();
                      }});
  MotionForm::Add(*page_, [this] { return document_->shared().get(); }, {this, &MotionStudio::OnForm}, entry);
  AddFacts(*page_);
}

// The form writes into the document itself: what it changes next is another change.
template <class F>
void MotionStudio::Do(F change) {
  document_->Do(change);
  document_->EndTyping();
}

void MotionStudio::OnForm(bool settled) {
  // An unsettled change is noted in the document and no more; a settled one also ends the step,
  // restarts the preview and renews the length.
  document_->Written("form");
  if (!settled) return;
  document_->EndTyping();
  Play();
  ShowLength();
  const auto entry = QueltAnimations::Read(document_->now());
  // seated_ holds what the page was built for, so the page is built again when the hint about
  // sitting has to come or go, not after each change.
  if (entry && entry->seated != seated_) Fill();  // what is said of it is another
}

void MotionStudio::ShowName() {
  window_->SetName(document_->now().Name(),
                   {this, [this](const std::string& typed) {
                      // The name is cut to the allowed length before it is stored, and Fill then
                      // shows what was kept.
                      Do([&](MotionDef& open) { open.name.Set(Text::Cut(typed, MotionForm::LongestName)); });
                      Fill();
                    }});
}

void MotionStudio::ShowLength() {
  const auto entry = QueltAnimations::Read(document_->now());
  // There is no label to write to until AddFacts has made its row.
  if (!entry || !length_) return;
  length_->SetText(entry->loop ? QueltLoc::Get("motions.fact.loops", {Seconds(entry->Segment())})
                               : Seconds(entry->PlayLength()));
}

void MotionStudio::AddFacts(Node& page) {
  const MotionDef& motion = document_->now();
  const auto entry = QueltAnimations::Read(motion);
  // The row starts blank and ShowLength fills it, so the wording for loops and single plays is the
  // same here as after a change.
  length_ = Fact(page, "motions.fact.length", "");
  ShowLength();
  seated_ = entry->seated;
  if (seated_) CreatorUI::Hint(page, "motions.hint.seated");
  if (motion.source.kind == MotionSource::Platform)
    Fact(page, "motions.fact.from", QueltAnimations::NameOf(motion.source.anim.value_or("")));
  if (motion.source.kind == MotionSource::Upload) {
    // Without a skeleton the key is "anim.upload.family.plain". A family that has no text leaves
    // just the format, such as FBX.
    const std::string family = "anim.upload.family." + motion.source.skeleton.value_or("plain");
    Fact(page, "motions.fact.from",
         Text::Upper(motion.source.format.value_or("fbx")) +
             (QueltLoc::Exists(family) ? " · " + QueltLoc::Get(family) : ""));
  }
  Factory::Divider(page);
  CreatorUI::Overline(page, "motions.usedIn");
  Box& uses = CreatorUI::Column(page, "UsedIn", 4);
  CreatorUI::Hint(uses, "motions.usedIn.loading");
  AddUses(uses.node(), motion.id).Forget();
}

Task<> MotionStudio::AddUses(Ref<Node> list, std::string id) {
  const Json uses = co_await QueltAnimations::Library().Usage(std::move(id));
  // The page may have been filled again during the request; then the list is gone and the answer
  // is dropped.
  if (!list) co_return;
  CreatorUI::Clear(*list);
  if (!uses.is_array() || uses.empty()) co_return (void) CreatorUI::Hint(*list, "motions.usedIn.none");
  for (const Json& use : uses) {
    if (!use.is_object()) continue;
    // A title is either an object with texts by language or plain text. If neither yields words,
    // the id stands in.
    const Json& title = PartOf(use, "title");
    const std::string words =
        title.is_object() ? Record::Read<LocText>(title).OrDefault().Get() : AsText(title).value_or("");
    CreatorUI::Words(*list, words.empty() ? TextOf(use, "id") : words, TextRole::BodySmall);
  }
}

}  // namespace Quelt::Creator
