/*
 * Shows a document one page at a time and keeps players on the same page as far as its properties
 * say. Show takes a record, Ask fetches the list of pages, Draw asks for a picture and OnPicture
 * puts it up. Answers carry the document or turn they belong to, so late ones are dropped. wanted_
 * is the page asked for and drawn_ the one last put up; they differ while a picture is on its way
 * or after a failure. Local turns and remote calls meet in Go, and OnFrame runs retries and
 * refreshes the controls.
 */
#include "app/space/media/QueltPdfBoard.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/network/Multiplayer.h"
#include "app/network/NetView.h"
#include "app/space/media/PdfControls.h"
#include "app/space/media/QueltElementTraits.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;

namespace {

struct LargePage {
  Ref<QueltPdfBoard> board;
  int frames = 0;  // for which it has been seen
};
PerRun<LargePage> largePage;

// As wide as its frame, from the top.
void ShowWidth(ViewImageOnClickManager& viewer) {
  for (const Ref<Image>& page : {viewer.verticalImage, viewer.horizontalImage}) {
    if (!page || !page->node().shown() || !page->sprite()) continue;
    const Vector2 frame = page->box().size(), sheet = page->sprite()->size();
    // At zoom 1 the sheet fits the frame by its height. For a frame of 800 by 400 and a sheet of
    // 210 by 297, filling the width takes 800 * 297 / (210 * 400), about 2.83. ZoomBy wants the
    // difference from the present zoom, and a sheet that is wide enough stays at 1.
    viewer.ZoomBy(std::max(frame.x * sheet.y / (sheet.x * frame.y), 1.0f) - viewer.Zoom());
    page->box().SetAnchoredPosition({0, -frame.y * viewer.Zoom()});
  }
}

// A whole page is as high as a phone's screen, and its letters are too small to be read there.
void KeepLegible(QueltPdfBoard& board) {
  constexpr int Ready = 2;  // by then, the viewer shows the new page
  const bool isKnown = largePage->board == &board;
  if (!board.IsOpen()) {
    if (isKnown) *largePage = {};
    return;
  }
  if (!isKnown) *largePage = {board};
  // Equal and not more: the zoom is set once for each page, and what the reader does afterwards is
  // left alone. OnPicture clears the record, so a new page is counted from the start.
  if (++largePage->frames == Ready) ShowWidth(*ViewImageOnClickManager::Instance);
}

}  // namespace

void QueltPdfBoard::OnCreate() {
  if (!page) page = Ref<SpriteRenderer>(node().Below<SpriteRenderer>());
  if (!opener) opener = Ref<ViewImageOnClick>(node().Get<ViewImageOnClick>());
  if (page) {
    // Scale and longer side are read from the blank sheet, before Put replaces it; later pages are
    // measured against them.
    baseScale_ = page->node().localScale();
    if (page->mesh()) held_ = std::max(page->mesh()->bounds.size().x, page->mesh()->bounds.size().y);
  }
  if (auto* net = node().Get<NetView>()) net->view().calls.Add(PageMessage, this, &QueltPdfBoard::RPC_Pdf_Page);
}

QueltElementProps QueltPdfBoard::Props() const {
  auto* traits = node().Get<QueltElementTraits>();
  return traits ? traits->Props : QueltElementProps();
}

// ---- which document

void QueltPdfBoard::Show(const TPDocument& record) {
  int doc = QueltPdfLibrary::DocOf(record);
  QueltPdfLibrary::Remember(doc, record.pages);
  // Not for the first document: a page that was heard before the record came must survive.
  if (doc_ > 0 && doc_ != doc) ForgetPage();
  // A page that somebody turned to goes before the one in the properties.
  if (!heard_) wanted_ = std::max(QueltElementProps::Read(record.properties).page, 1);
  // When the same document is shown again, its pages and its retry stay as they are.
  if (std::exchange(doc_, doc) != doc) {
    pages_.clear();
    asked_ = unavailable_ = false;
    again_ = 0;
    pause_ = FirstPause;
  }
  Ask();
}

// Another document: where people were in the old one says nothing about it, also to those who come later.
void QueltPdfBoard::ForgetPage() {
  heard_ = false;
  auto* net = node().Get<NetView>();
  if (net && net->IsMine() && Multiplayer::InRoom()) net->view().ForgetCalls(PageMessage);
}

void QueltPdfBoard::Ask() {
  // Without a document, failure is reported only if somebody waits in Begin.
  if (doc_ <= 0) return whenFirstDrawn_.empty() ? void() : Failed();
  // One question at a time; OnPages clears the mark when the answer is empty, so that a retry gets
  // through.
  if (std::exchange(asked_, true)) return;
  QueltPdfLibrary::Pages(doc_,
                         {this, [this, doc = doc_](const QueltPdfLibrary::PageList& pages) { OnPages(doc, pages); }});
}

void QueltPdfBoard::OnPages(int doc, const QueltPdfLibrary::PageList& pages) {
  // The answer belongs to a document that has been replaced meanwhile.
  if (doc != doc_) return;
  if (pages.empty()) {
    asked_ = false;
    TryLater();
    return Failed();
  }
  pages_ = pages;
  unavailable_ = false;
  // With page 7 wanted in a document of 5, page 5 is drawn.
  Draw(std::min(wanted_, Count()));
}

void QueltPdfBoard::Failed() {
  unavailable_ = true;
  Refresh();
  FirstDrawn();
}

// The line may have been down for a moment.
void QueltPdfBoard::TryLater() {
  again_ = Clock::RealTime() + pause_;
  // Each failure in a row waits four times as long as the one before: 1, 4, 16 times FirstPause. A
  // picture that arrives or another document resets it.
  pause_ *= 4;
}

void QueltPdfBoard::Begin(Action<> done) {
  if (firstDrawn_) return done();
  whenFirstDrawn_.push_back(std::move(done));
  Ask();
}

void QueltPdfBoard::FirstDrawn() {
  // The first result counts, good or bad. The list is emptied before the calls, so each waiting
  // action runs once, even if one of them calls Begin again.
  if (std::exchange(firstDrawn_, true)) return;
  for (const Action<>& done : std::exchange(whenFirstDrawn_, {})) done();
}

// ---- turning pages

bool QueltPdfBoard::MayTurn() const {
  // Unless turning is kept for editors, everybody may; otherwise one must be allowed to edit the
  // scene or be leading.
  return Props().turners != "editors" || ScenePermissionService::Instance().MayEditScene() || (*Leads)();
}

bool QueltPdfBoard::Turn(int target) {
  if (!Ready()) return false;
  if (!MayTurn()) {
    QueltToasts::ShowKey("pdf.notAllowed", ToastKind::Warning);
    return false;
  }
  target = std::clamp(target, 1, Count());
  if (target == Page() && target == wanted_) return true;  // else another page is on its way
  Tell(target);
  return true;
}

void QueltPdfBoard::BeginAnew() {
  if (!Ready()) return;
  const int first = std::clamp(Props().page, 1, Count());
  // Goes straight to Tell, so neither the right to turn is asked nor a notice shown.
  if (Page() != first) Tell(first);
}

void QueltPdfBoard::Tell(int target) {
  heard_ = true;
  // The player's own page turns first, whatever the network does.
  Go(target);
  auto* net = node().Get<NetView>();
  std::string audience = Props().pagesFor;
  if (!net || !net->id() || audience == "me") return;
  // Outside a room the call is put by until the player is back.
  if (!Multiplayer::InRoom()) return net->view().CallWhenBack(PageMessage, {static_cast<int32_t>(target)});
  // Drops the page kept earlier, so that those who come later don't go through old pages first.
  net->view().ForgetCalls(PageMessage);
  // For "later" the call is kept for players who join afterwards; otherwise it reaches those who
  // are here now.
  net->view().Call(audience == "later" ? CallTo::OthersKept : CallTo::Others, PageMessage,
                   static_cast<int32_t>(target));
}

void QueltPdfBoard::TellReturned(const RoomPlayer& player) {
  const auto* net = node().Get<NetView>();
  // Only for "room", where no call is kept. It sends the wanted page, which may not be drawn here
  // yet.
  if (net && net->id() && heard_ && Props().pagesFor == "room")
    net->view().CallOne(player, PageMessage, static_cast<int32_t>(wanted_));
}

void QueltPdfBoard::RPC_Pdf_Page(int32_t target, const SentBy& by) {
  // When each player reads alone, pages from others are ignored, but one's own kept calls still
  // count.
  if (Props().pagesFor == "me" && by.sender && !by.sender->local) return;
  heard_ = true;
  Go(target);
}

void QueltPdfBoard::Go(int target) {
  // Not cut to the page count, which may be unknown yet; that happens when drawing.
  wanted_ = std::max(target, 1);
  if (Ready()) Draw(std::min(wanted_, Count()));
  Refresh();
}

// ---- the page

void QueltPdfBoard::Draw(int number) {
  if (!page) return;
  const std::string& url = pages_[static_cast<size_t>(number - 1)].url;
  // Each request gets a new number. If page 3 and then page 4 are asked for, a late picture of
  // page 3 no longer matches turn_ and is dropped.
  QueltPdfLibrary::Picture(
      url, {this, [this, turn = ++turn_, number](const Own<Sprite>& picture) { OnPicture(turn, number, picture); }});
}

void QueltPdfBoard::OnPicture(int turn, int number, const Own<Sprite>& picture) {
  if (turn != turn_) return;  // another page was asked for meanwhile
  if (picture) {
    Put(picture);
    drawn_ = number;
    again_ = 0;
    pause_ = FirstPause;
  } else {
    // The old page stays up, and OnFrame asks again after the pause.
    TryLater();
  }
  Refresh();
  if (picture && IsOpen()) {
    // The enlarged view still holds the former page, so it is opened anew with this one, and its
    // zoom starts again.
    opener->Grow();
    ViewImageOnClickManager::Instance->ResetView();
    *largePage = {};
  }
  // Also after a failure, or the element that waits in Begin would never be finished.
  FirstDrawn();
  // Asks for the neighbours ahead of time, without a callback, so that the next turn needn't begin
  // from nothing.
  for (int beside : {number + 1, number - 1}) {
    if (beside >= 1 && beside <= Count()) QueltPdfLibrary::Picture(pages_[static_cast<size_t>(beside - 1)].url);
  }
}

// Whatever their shape, the longer side of all pages is the same.
void QueltPdfBoard::Put(const Own<Sprite>& picture) {
  page->SetSprite(picture);
  // Read after SetSprite, since the mesh belongs to the new picture.
  Vector3 size = page->mesh()->bounds.size();
  float longer = std::max(size.x, size.y);
  // With a held side of 1.2 and a page of 2.1 by 2.97, the factor is 1.2 / 2.97, about 0.40. Sizes
  // near zero are left out, as they would give a useless scale or a division by zero.
  if (std::min(longer, held_) > 1e-4f) page->node().SetLocalScale(baseScale_ * (held_ / longer));
  auto* solid = page->node().Get<Collider>();
  // A box follows the new page's shape, at least 0.2 deep, unless the properties choose a hull of
  // their own.
  if (solid && solid->kind() == Collider::Kind::Box && Props().hull.empty()) {
    solid->SetBox({}, {size.x, size.y, std::max(solid->size().z, 0.2f)});
  }
}

std::optional<Readable::Words> QueltPdfBoard::ToRead() const {
  if (drawn_ == 0 || !page->ActiveAndEnabled()) return std::nullopt;
  const Bounds& sheet = page->mesh()->bounds;
  // The corners go round the sheet in order, in world coordinates, so they include the node's
  // scale and rotation.
  const auto corner = [&](float x, float y) { return page->node().world().Point({x, y, 0}); };
  return Words{{corner(sheet.min.x, sheet.min.y), corner(sheet.min.x, sheet.max.y), corner(sheet.max.x, sheet.max.y),
                corner(sheet.max.x, sheet.min.y)}};
}

// ---- seen large, and from below

bool QueltPdfBoard::IsOpen() const {
  // The viewer is shared by all pictures, so it must be open and this board's picture the last one
  // grown.
  return opener && ViewImageOnClick::LastGrown.Get() == opener && ViewImageOnClickManager::IsOpen();
}

QueltPdfBoard* QueltPdfBoard::Open() {
  ViewImageOnClick* grown = ViewImageOnClick::LastGrown.Get();
  QueltPdfBoard* board = grown ? grown->node().Get<QueltPdfBoard>() : nullptr;
  return board && board->IsOpen() ? board : nullptr;
}

void QueltPdfBoard::Refresh() {
  // Set before the early return, so a board without page or theme is also looked at just every
  // quarter of a second.
  nextLook_ = Clock::RealTime() + 0.25;
  if (!page || !QueltThemes::Current()) return;
  // Loading and failure are told even for a single page; the buttons need more than one page and a
  // flat board.
  bool speaks = unavailable_ || (doc_ > 0 && !Ready()), turns = Count() > 1 && Props().buttons && Props().IsFlat();
  bool shown = (speaks || turns) && page->enabled();
  // Built when first needed, so a document of one page that loads at once may never have controls.
  if (shown && !controls_) controls_ = PdfControls::Build(*this);
  if (controls_) controls_->node().SetActive(shown);
  if (shown) controls_->Show(*this);
}

void QueltPdfBoard::OnFrame() {
  if (again_ > 0 && Clock::RealTime() >= again_) {
    // Cleared before the retry, so that a new failure can set the next time.
    again_ = 0;
    // With the list of pages at hand only the picture is missing; otherwise the list is asked for
    // again.
    Ready() ? Draw(std::min(wanted_, Count())) : Ask();
  }
  if (Clock::RealTime() >= nextLook_) Refresh();
  if (QueltPhoneSize::IsPhone()) KeepLegible(*this);
}
