#include "app/activity/documents/DocReader.h"

#include "app/interface/panels/CreatorUI.h"
#include "app/activity/documents/QueltDocs.h"
#include "base/Only.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int WindowOrder = 29008;
constexpr Vector2 WindowSize{900, 860};

Only<DocReader> reader;

}  // namespace

bool DocReader::IsOpen() { return reader && reader->modal_ && reader->modal_->IsShown(); }
std::string DocReader::Showing() { return IsOpen() ? reader->reference_ : ""; }

void DocReader::Open(const std::string& reference, int page) {
  if (reference.empty()) return;
  if (!reader) reader = Scenes::Kept().Add("QueltDocReaderTicker").Add<DocReader>();
  reader->Show(reference, page).Forget();
}

void DocReader::Close() {
  if (!IsOpen()) return;
  reader->modal_->Show(false);
  reader->view_ = nullptr;
  QueltDocs::Flush();
  ++reader->opened_;
}

void DocReader::BuildWindow() {
  modal_ = CreatorUI::MakeModal("QueltDocReader", "", WindowSize.x, WindowSize.y, true, WindowOrder);
  modal_->FillWindow();
  modal_->InPlay();
  modal_->Closing.Listen(Action<>(&DocReader::Close));
  paper_ = *modal_->body;
  Node& footer = modal_->footer->node();
  CreatorUI::Spring(footer);
  before_ = CreatorUI::IconButton(footer, "Prev", "arrow_back", "docs.reader.prev.tip",
                                  {this, [this] { Turn(page_ - 1); }}, ControlSize::Medium, ButtonVariant::Secondary);
  Label& label = CreatorUI::Words(footer, "", TextRole::BodyStrong);
  label.SetAlign(AlignX::Center, AlignY::Middle);
  Factory::Size(label, 90, 24);
  pageLabel_ = label;
  after_ = CreatorUI::IconButton(footer, "Next", "arrow_forward", "docs.reader.next.tip",
                                 {this, [this] { Turn(page_ + 1); }}, ControlSize::Medium, ButtonVariant::Secondary);
  CreatorUI::Spring(footer);
  keep_ = CreatorUI::Button(footer, "kit.keep", ButtonVariant::Secondary, "flag",
                            {this, [this] { (*Keep)(reference_, page_); }}, ControlSize::Medium, "kit.keep.tip");
  keep_->node().name = "Keep";
}

void DocReader::Say(const char* icon, const char* titleKey, const char* lineKey) {
  CreatorUI::Clear(*paper_);
  CreatorUI::EmptyState(*paper_, icon, titleKey, lineKey, 300);
}

Task<> DocReader::Show(std::string reference, int page) {
  if (!modal_) BuildWindow();
  const int opened = ++opened_;
  reference_ = reference;
  view_ = nullptr;
  seen_.clear();
  pageLabel_->SetText("");
  modal_->title->SetTags(false).SetText(QueltDocs::NameOf(reference));
  Say("description", "docs.reader.loading", "docs.reader.loading.line");
  modal_->Show(true);
  const DocPages::View view = co_await DocPages::Load(reference, QueltLoc::Language());
  if (opened != opened_) co_return;
  if (!view) {
    Say("warning", "docs.reader.failed", "docs.reader.failed.line");
    co_return;
  }
  view_ = view;
  modal_->title->SetText(view->title);
  page_ = std::clamp(page, 1, view->PageCount());
  QueltDocs::RaiseOpened(*view);
  Draw();
}

void DocReader::Turn(int page) {
  if (!view_ || page < 1 || page > view_->PageCount() || page == page_) return;
  page_ = page;
  Draw();
  QueltDocs::RaisePaged(reference_, page_);
}

void DocReader::Draw() {
  CreatorUI::Clear(*paper_);
  Box& frame = Factory::Rect(*paper_, "Page");
  Factory::Size(frame, -1, -1, 1, 1);
  QueltPdfLibrary::Picture(view_->pdfPages[static_cast<size_t>(page_ - 1)].url,
                           {&frame, [&frame](const Own<Sprite>& picture) {
                              if (!picture) return;
                              Image& page = Factory::Rect(frame, "Picture").node().Add<Image>();
                              page.SetSprite(picture).SetKeepsAspect(true);
                              Factory::Stretch(page.box());
                            }});
  pageLabel_->SetText(std::to_string(page_) + " / " + std::to_string(view_->PageCount()));
  before_->SetInteractable(page_ > 1);
  after_->SetInteractable(page_ < view_->PageCount());
  keep_->node().SetActive(bool(*Keep));
}

void DocReader::OnFrame() {
  if (!IsOpen() || !view_) return;
  QueltDocs::Tick(*view_, page_, Clock::RealDelta(), seen_);
  if (Keyboard::Struck(Key::Right) || Keyboard::Struck(Key::PageDown)) Turn(page_ + 1);
  if (Keyboard::Struck(Key::Left) || Keyboard::Struck(Key::PageUp)) Turn(page_ - 1);
}

}  // namespace Quelt::Creator
