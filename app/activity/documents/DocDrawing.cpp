// One page of a document, as a sheet of paper.
#include "app/activity/documents/DocBlocks.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/graphics/Image.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// The pages of PDFs that were seen last: whoever turns back or shows the same one has it at once.
constexpr size_t MostPictures = 8;
// Newest first, in the order of arrival: finding a picture again doesn't move it forward.
PerRun<std::deque<std::pair<std::string, Own<Sprite>>>> pictures;

Own<Sprite> Recent(const std::string& url) {
  const auto known = std::ranges::find(*pictures, url, &std::pair<std::string, Own<Sprite>>::first);
  return known == pictures->end() ? nullptr : known->second;
}

// The callback of the library completes a task that can be awaited. A known picture comes back
// without waiting.
Task<Own<Sprite>> PictureOf(std::string url) {
  if (Own<Sprite> known = Recent(url)) co_return known;
  auto done = std::make_shared<TaskSource<Own<Sprite>>>();
  QueltPdfLibrary::Picture(url, [done](const Own<Sprite>& picture) { done->Complete(picture); });
  const Own<Sprite> picture = co_await done->task();
  // Asked again after the wait, since another call for the same url may have stored it meanwhile.
  // A picture that failed isn't kept, so the next call tries once more.
  if (picture && !Recent(url)) {
    pictures->emplace_front(url, picture);
    if (pictures->size() > MostPictures) pictures->pop_back();
  }
  co_return picture;
}

// Pages count from 1. Outside of the range it is the static empty string, so that a reference can
// be returned in either case.
const std::string& UrlOf(const DocView& view, int page) {
  static const std::string none;
  const bool known = page >= 1 && page <= static_cast<int>(view.pdfPages.size());
  return known ? view.pdfPages[static_cast<size_t>(page - 1)].url : none;
}

// Keeps a page as large as its host allows.
class PageFitter final : public Component, public SizeHandler {
 public:
  Ref<Box> page;
  bool grows = false;
  // The page is listened to as well as the host, because the page of a PDF gets its true height
  // when its picture arrives.
  void Follow(Box& shown) {
    page = Ref(shown);
    shown.resized.Listen(this, &PageFitter::Fit);
    Fit();
  }
  void OnResized() override { Fit(); }

 private:
  void Fit() {
    if (!page) return;
    Box& host = *node().Get<Box>();
    // The host takes the page's proportions at its own width: for a page of 800 by 1000 in a host
    // 400 wide, that is a height of 500. It must come before the scale is worked out.
    if (grows) Factory::Size(host, -1, page->height() * host.width() / page->width());
    DocPages::FitInto(host, *page);
  }
};

// Shows a page of a PDF, with the height that its picture has.
void Put(Image& art, const Own<Sprite>& picture) {
  // The art has to be a direct child of the page, as DrawPdf makes it. The width stays PageWidth
  // and the height follows the picture: one of 1000 by 1500 makes the page 1.5 times as high as
  // wide. Differences of up to one unit are left, which spares a new fit.
  Box& page = *art.node().parent()->Get<Box>();
  art.SetSprite(picture).SetKeepsAspect(true).SetColor({1, 1, 1});
  const float height = DocPages::PageWidth * picture->size().y / std::max(picture->size().x, 1.0f);
  if (std::abs(page.height() - height) > 1) page.SetSize({DocPages::PageWidth, height});
}

// The page may be gone by the time the picture is there; then it has merely been stored for later.
Task<> ShowPdf(std::string url, Ref<Image> art) {
  const Own<Sprite> picture = co_await PictureOf(std::move(url));
  if (picture && art) Put(*art, picture);
}

void DrawPdf(Box& page, const DocView& view, int number) {
  Image& art = Factory::Rect(page, "Picture").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  // Transparent until Put gives it a picture, so that the paper shows while it loads.
  art.SetColor({1, 1, 1, 0});
  Factory::Stretch(art.box(), 10);
  ShowPdf(UrlOf(view, number), Ref(art)).Forget();
}

// A press needs a graphic to land on, so a block without one gets an invisible image. The listener
// keeps copies of the block and of the callback and doesn't depend on the view.
void MakePickable(Box& block, const SheetBlock& shown, const DocPages::Look& look) {
  if (auto* graphic = block.node().Get<Graphic>())
    graphic->pointerTarget = true;
  else
    block.node().Add<Image>().SetColor({1, 1, 1, 0});
  block.node()
      .Add<::Button>([](::Button& made) { made.tinted = false; })
      .clicked.Listen(Action<>([pick = look.pick, shown] { pick(shown); }));
  if (look.picked.empty() || shown.id != look.picked) return;
  Image& frame = Factory::Outline(block, "Picked", UI::ColorRole::Accent, 8, 2);
  CreatorUI::Loose(frame);
  frame.box().Fill(-8, -6, -8, -6);
}

void DrawSheet(Box& page, const DocView& view, int number, const DocPages::Look& look) {
  Box& blocks = Factory::Rect(page, "Blocks");
  Factory::Stretch(blocks);
  const float margin = look.afar ? 0.6f * DocPages::Margin : DocPages::Margin;
  Factory::Column(blocks, DocPages::Gap, {margin, margin, margin, margin});
  const DocBlocks drawing(view.language, look.highlight, look.pick ? DocBlocks::Picked : DocBlocks::Read);
  const bool known = number >= 1 && number <= static_cast<int>(view.sheetPages.size());
  if (known) {
    for (const SheetBlock* block : view.sheetPages[static_cast<size_t>(number - 1)]) {
      Box* drawn = drawing.Draw(blocks, *block);
      if (drawn && look.pick) MakePickable(*drawn, *block, look);
    }
  }
  // The hint is meant for a sheet without content. An empty page among several stays blank.
  if (view.PageCount() > 1 || (known && !view.sheetPages[0].empty())) return;
  Label& empty = CreatorUI::Words(blocks, UI::QueltLoc::GetIn(view.language, "docs.page.empty"));
  empty.node().Get<UI::QueltThemedText>()->SetEnabled(false);
  empty.SetSize(18).SetAlign(AlignX::Center, AlignY::Top).SetColor(DocPages::InkSoft);
  Factory::Size(empty, -1, -1, 1);
}

// Lays the page out anew, as narrow as its words allow: then they are largest.
void Spread(const Box& host, Box& sheet) {
  // The sheet is scaled to its host afterwards, so a narrower one ends up with larger letters.
  // Each try halves the span between a width that is too narrow and one taken to be wide enough;
  // six of them leave a 64th of it.
  constexpr float Narrowest = 310, Widest = 2 * DocPages::PageWidth;
  constexpr int Tries = 6;
  Box& blocks = *sheet.node().Child("Blocks")->Get<Box>();
  const float shape = host.height() / std::max(host.width(), 1.0f);
  const auto holds = [&](float width) {
    sheet.SetSize({width, width * shape});
    // Words wrap by the width, so the layout has to be rebuilt before the height can be asked for.
    Layout::Rebuild(blocks);
    return Layout::Preferred(blocks, 1) <= width * shape;
  };
  if (holds(Narrowest)) return;
  float low = Narrowest, high = Widest;
  for (int i = 0; i < Tries; ++i) {
    const float middle = (low + high) / 2;
    (holds(middle) ? high : low) = middle;
  }
  // The last try may have left the sheet at a width that failed, so this call also sets the final
  // size. If even the widest doesn't hold the words, the sheet grows in height instead.
  if (!holds(high)) sheet.SetSize({high, Layout::Preferred(blocks, 1)});
}

// Below what is written on it.
Label& AddFoot(Box& page, std::string name, std::string_view words) {
  Label& label =
      Factory::Rect(page, std::move(name)).node().Add<Label>([](Label& made) { made.pointerTarget = false; });
  label.SetText(words).SetSize(13).SetAlign(AlignX::Center, AlignY::Middle).SetColor(DocPages::InkSoft);
  label.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetSizeDelta({0, 24}).SetAnchoredPosition({0, 12});
  return label;
}

}  // namespace

Box& DocPages::Draw(Node& host, const View& view, int page, const Look& look) {
  CreatorUI::Clear(host);
  Box& sheet = Factory::Rect(host, "Page");
  sheet.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, 0});
  sheet.SetSize({PageWidth, view->PageHeight(page)});
  Image& paper = sheet.node().Add<Image>([&](Image& made) { made.pointerTarget = bool(look.pick); });
  paper.SetSprite(UI::QueltSprites::Rounded(12)).SetMode(Image::Mode::Sliced).SetColor(Paper);
  // Set up before the content is drawn, so that later changes of size, by Put or Spread, are
  // followed by a new fit.
  if (look.fit) {
    auto& fitter = host.Need<PageFitter>();
    fitter.grows = look.grows;
    fitter.Follow(sheet);
  }
  if (view->isPdf) {
    DrawPdf(sheet, *view, page);
    return sheet;
  }
  DrawSheet(sheet, *view, page, look);
  const int count = view->PageCount();
  if (!look.afar) {
    if (count > 1) AddFoot(sheet, "Number", std::to_string(page) + " / " + std::to_string(count));
    return sheet;
  }
  // Needs the "Blocks" that DrawSheet has just made.
  Spread(*host.Get<Box>(), sheet);
  if (page < count) {  // the number of a page is too small to be read from there
    const float side = 0.6f * Margin;
    Label& more = AddFoot(sheet, "More", UI::QueltLoc::GetIn(view->language, "docs.board.more"));
    more.SetSize(15).SetAlign(AlignX::Right, AlignY::Middle);
    more.box().SetSizeDelta({-2 * side, side}).SetAnchoredPosition({});
  }
  return sheet;
}

// The tighter side decides: a page of 800 by 1000 in a room of 400 by 300 gets min(0.5, 0.3) =
// 0.3. A host that has no size yet changes nothing; PageFitter comes back when it is resized.
void DocPages::FitInto(const Box& host, Box& page) {
  const Vector2 room = host.size(), size = page.size();
  if (room.x < 1 || room.y < 1) return;
  const float scale = std::min(room.x / size.x, room.y / size.y);
  page.node().SetLocalScale({scale, scale, scale});
}

// Gets pictures before a page is drawn. That of a PDF is awaited however long it takes, as it is
// the whole page; those of a sheet have a limit. The view is held by value, which keeps its url
// and blocks alive during the waits.
Task<> DocPages::Prepare(View view, int page) {
  if (view->isPdf) {
    const std::string& url = UrlOf(*view, page);
    if (!url.empty()) co_await PictureOf(url);
    co_return;
  }
  if (page < 1 || page > static_cast<int>(view->sheetPages.size())) co_return;
  std::vector<Task<Own<Sprite>>> coming;
  for (const SheetBlock* block : view->sheetPages[static_cast<size_t>(page - 1)]) {
    const std::string link = block->PictureIn(view->language).value_or("");
    if (!link.empty()) coming.push_back(CreatorPictures::Get(link));
  }
  // Pictures that take longer come later, in their place.
  constexpr double Longest = 0.5;  // seconds
  // One deadline for them all: three slow pictures together hold the page up for half a second,
  // not for one and a half.
  const double until = Clock::RealTime() + Longest;
  for (const Task<Own<Sprite>>& picture : coming) {
    while (!picture.Done() && Clock::RealTime() < until) co_await NextFrame();
  }
}

// Call it after Draw, which makes the "Picture". The finer picture replaces the coarse one in the
// same image, which stays if the finer one fails. The child "Sharp" is an empty mark and goes when
// Draw clears the host.
void DocPages::Sharpen(Box& page, const View& view, int number) {
  if (!view->isPdf) return;
  Node* art = page.node().Child("Picture");
  const std::string sharp = QueltPdfLibrary::Sharper(UrlOf(*view, number));
  if (!art || sharp.empty() || art->Child("Sharp")) return;
  art->AddChild("Sharp");  // it is asked for once
  ShowPdf(sharp, Ref(art->Get<Image>())).Forget();
}

}  // namespace Quelt::Creator
