/*
 * Makes cards and search hits for documents, with a small view of the first page on each. The card
 * is there at once, with a sign on blank paper, and Thumb puts a request into the queue of
 * FirstPages. That loads one document after the other and replaces the sign with a cover, a
 * picture, strokes or the title. A card may be gone before its turn comes, so requests hold its
 * nodes by Ref, and these are checked before use. Once a document is loaded, its real title also
 * replaces the one guessed on the card.
 */
#include "app/activity/documents/DocCards.h"

#include "app/activity/documents/DocPages.h"
#include "app/activity/documents/DocReader.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/KindLabel.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Log.h"
#include "base/Only.h"
#include "base/Text.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// ---- first pages: one after the other, so that a long list never holds up a frame

struct Wanted {
  std::string reference;
  // A request whose place is gone is dropped without loading anything.
  Ref<Box> place;
  // The height of the strokes' page and the size of icons follow from it.
  float width;
  Ref<Node> mark;  // stands there until the page does
  // Empty where no words stand beside the page, as on hits. Draw then may write the title on the
  // page itself.
  Ref<Label> title, chapter;
};

// One instance serves every card and is made with the first request. Requests are met in the order
// in which they came, one at a time.
class FirstPages final : public Component {
 public:
  static void Add(Wanted wanted) {
    if (!instance_) instance_ = Scenes::Kept().Add("QueltDocThumbs").Add<FirstPages>();
    instance_->queue_->push_back(std::move(wanted));
  }
  void OnFrame() override {
    // Requests for cards that are gone are cleared away in one go, up to the first that is still
    // wanted. The return leaves the rest to later frames.
    while (!busy_ && !queue_->empty()) {
      const Wanted next = std::move(queue_->front());
      queue_->pop_front();
      if (next.place) return DrawNext(next).Forget();
    }
  }

 private:
  Task<> DrawNext(Wanted next) {
    busy_ = true;
    // A failure must not leave this method, or busy_ would stay set and no further page would ever
    // be drawn. Draw gets a copy, so the reference is still there for the warning.
    try {
      co_await Draw(next);
    } catch (const std::exception& problem) {
      Log::Warning("[DocCards] First page of " + next.reference + " could not be drawn: " + problem.what());
    }
    busy_ = false;
  }
  static Task<> Draw(Wanted next);

  static inline Only<FirstPages> instance_;
  Live<std::deque<Wanted>> queue_;
  bool busy_ = false;
};

// The name on a card is a guess until the document has been read.
void Correct(const Wanted& card, const std::string& title) {
  if (!card.title || title.empty()) return;
  card.title->SetText(title);
  // Works both ways: a chapter that was hidden because it matched the guess appears again if the
  // real title is another.
  if (card.chapter) card.chapter->node().SetActive(!DocCards::SameWords(title, card.chapter->text()));
}

// As a page looks from afar: headings are short thick strokes, and each line of text is as long as its words.
bool DrawStrokes(Node& page, const DocPages::View& view, float width) {
  constexpr float Margin = 9, Letters = 30;  // of a full line
  // A page is 1.4 times as high as wide. At a width of 72, a full line is 72 - 18 = 54 long and
  // the last stroke must end by 100.8 - 9 = 91.8.
  const float across = width - 2 * Margin, lowest = width * 1.4f - Margin;
  float top = Margin;
  const auto stroke = [&](float letters, float thick, const Color& colour) {
    // What no longer fits is left out without moving top, so a thinner stroke may still find room.
    if (letters < 1 || top + thick > lowest) return;
    Image& line = UI::QueltCardFactory::Fill(page, "Stroke", colour, 1, 1);
    line.pointerTarget = false;
    line.box().SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({Margin, -top});
    // At a width of 72, 15 letters are half a line, 27 long. A single letter would be 1.8 and is
    // drawn 4 long, so that it can be seen.
    line.box().SetSize({std::max(across * std::min(letters / Letters, 1.0f), 4.0f), thick});
    top += thick + 3;
  };
  const auto write = [&](const std::string& words) {
    for (const std::string& line : Text::Split(words, "\n")) {
      // Breaks a line as wrapping would: 70 letters make two full strokes and one for the last 10.
      // It stops once the page is full, however long the text is.
      for (auto left = static_cast<float>(Text::Length(line)); left > 0 && top < lowest; left -= Letters)
        stroke(left, 2, DocPages::InkSoft.WithAlpha(0.4f));
    }
  };
  for (const SheetBlock& block : view->sheet->blocks) {
    const std::string words = block.text.Get(view->language);
    if (block.t == SheetBlock::Heading)
      stroke(1.5f * static_cast<float>(Text::Length(words)), 4, DocPages::Ink.WithAlpha(0.6f));
    else
      write(words);
    for (const LocText& item : block.items) write(item.Get(view->language));
    // A row is one full line, whatever its cells say. An empty row is drawn invisibly and so
    // leaves a gap of the same height.
    for (const auto& row : block.rows) stroke(Letters, 2, DocPages::InkSoft.WithAlpha(row.empty() ? 0 : 0.4f));
    top += 3;
  }
  // A heading and one line of text reach 9 + 7 + 3 + 5 + 3 = 27, which isn't enough. One more line
  // does it.
  return top > 3 * Margin;  // a word or two say less than the sign of a sheet
}

Task<> FirstPages::Draw(Wanted next) {
  const DocPages::View view = co_await DocPages::Load(next.reference, QueltLoc::Language());
  // The load takes time, so the card may be gone by now. If the document couldn't be had, the sign
  // stays.
  if (!view || !next.place) co_return;
  Correct(next, view->title);
  Box& host = Factory::Rect(*next.place, "First");
  if (view->isPdf) {
    Factory::Stretch(host);
    Image& picture = host.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
    // Invisible until the cover has come, so that the sign can be seen meanwhile and stays if
    // there is none.
    picture.SetKeepsAspect(true).SetColor({1, 1, 1, 0});
    // The cover isn't waited for, so the queue goes on. The action is bound to the picture, which
    // it holds by plain reference.
    QueltPdfLibrary::Cover(DocRef::PdfId(next.reference), picture,
                           Action<bool>(&picture, [&picture, mark = next.mark](bool there) {
                             if (!there) return;
                             picture.SetColor({1, 1, 1, 1});
                             if (mark) mark->SetActive(false);
                           }));
    co_return;
  }
  Factory::Stretch(host);
  // The words of a page can't be read so small. A picture says more, or the title alone, as on the cover of a book.
  for (const SheetBlock& block : view->sheet->blocks) {
    // The first picture with a link in this language is taken. Those without one are passed over.
    const std::string link = block.t == SheetBlock::Picture ? block.PictureIn(view->language).value_or("") : "";
    if (link.empty()) continue;
    if (next.mark) next.mark->SetActive(false);
    co_return (void) CreatorPicture::Show(host, link, {.icon = next.width / 2, .longest = 200, .covers = true});
  }
  constexpr float Least = 70, Letters = 13, Margin = 7;
  // Where the title stands beside it, or such letters are too small, one sees how its lines run.
  if (next.title || next.width < Least || UI::QueltPhoneSize::IsPhone()) {
    // DrawStrokes stands first because it has to draw even if there is no mark. With too few
    // strokes the sign stays.
    if (DrawStrokes(host, view, next.width) && next.mark) next.mark->SetActive(false);
    co_return;
  }
  // Reached by pages of at least 70 in width that have no title beside them, and not on phones.
  // Hits, 46 wide, get strokes instead.
  Label& title = CreatorUI::Words(host, view->title, TextRole::BodyStrong);
  auto& themed = *title.node().Get<UI::QueltThemedText>();
  // The theme has to let go of size and colour, since both are set by hand below to suit the
  // paper.
  themed.keepAuthoredSize = true;
  themed.manageColor = false;
  title.SetTags(false).SetWrap(true).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Top);
  title.SetSize(Letters).SetColor(DocPages::Ink);
  title.pointerTarget = false;
  Factory::Stretch(title.box(), Margin);
  if (next.mark) next.mark->SetActive(false);
}

// ---- what cards and hits are made of

Label& Line(Node& parent, std::string_view words, TextRole role, ColorRole colour, float height) {
  Label& label = CreatorUI::Words(parent, words, role, colour);
  label.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis).pointerTarget = false;
  // The small minimum lets a long line shrink to its ellipsis, where it would otherwise push the
  // others out of the row.
  Factory::Size(label, 10, std::max(height, label.Preferred().y), 1).SetMinWidth(10);  // phones have larger letters
  return label;
}

Box& Plate(Node& parent, const char* name, float radius, const Action<>& open) {
  Image& plate = Factory::Panel(parent, name, ColorRole::SurfaceRaised, radius);
  CreatorUI::PlainEdge(plate.node());
  Factory::Row(plate, 12, {10, 12, 10, 10}, Align::MiddleLeft).SetExpand(false, true);
  UI::QueltCardFeel::On(plate.box(), &plate, nullptr);
  plate.node()
      .Add<::Button>([&](::Button& made) {
        made.target = plate;
        made.tinted = false;
      })
      .clicked.Listen(open);
  return plate.box();
}

void ReadLine(Node& words, const std::string& reference) {
  // In percent: 0 counts as unread, 1 to 99 is shown as a number, and from 100 on the document is
  // read. The bar wants a fraction, so 40 becomes 0.4.
  const int share = QueltDocs::ReadShare(reference);
  Box& row = CreatorUI::Row(words, "Read", 8, UI::QueltPhoneSize::IsPhone() ? 24 : 16);
  UI::ProgressBar::Add(row, "Track", static_cast<float>(share) / 100,
                       share < 100 ? ColorRole::TextSecondary : ColorRole::Success);
  const std::string said = share >= 100 ? QueltLoc::Get("docs.kit.readAll")
                           : share > 0  ? QueltLoc::Get("docs.reader.read", {share})
                                        : QueltLoc::Get("docs.kit.unread");
  CreatorUI::Words(row, said, TextRole::Caption, share >= 100 ? ColorRole::Success : ColorRole::TextSecondary)
      .SetWrap(false);
}

}  // namespace

// Must leave room for what Card lays out: a page of 102 with 10 above and below needs 122, close
// to the 128 of larger screens.
Vector2 DocCards::Cell() { return UI::QueltPhoneSize::IsPhone() ? Vector2{440, 150} : Vector2{268, 128}; }

// Case and blanks at either end don't count, so " Plan" and "plan" are the same.
bool DocCards::SameWords(std::string_view one, std::string_view other) {
  return Text::EqualIgnoringCase(Text::Trim(one), Text::Trim(other));
}

void DocCards::Heading(Node& parent, std::string_view title, int count, std::string_view icon) {
  Box& row = CreatorUI::Row(parent, "Base", 12, UI::QueltPhoneSize::IsPhone() ? 56 : 46);
  Image& mark = Factory::Panel(row, "Mark", ColorRole::AccentSoft, 12);
  Factory::Size(mark, 40, 40, 0, 0);
  Image& sign = CreatorUI::Icon(mark, icon, 22, ColorRole::Accent);
  // Taken out of the layout, so that the anchors below can centre it.
  CreatorUI::Loose(sign);
  sign.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  Box& words = CreatorUI::Column(row, "Words", 0);
  Factory::Size(words, 10, -1, 1);
  Line(words, title, TextRole::Subheading, ColorRole::TextPrimary, 26);
  Line(words, QueltLoc::Plural("docs.kit.count", count, {count}), TextRole::Caption, ColorRole::TextSecondary, 16);
}

// Gives back the paper, not the frame around it. The labels may be null; those given are corrected
// once the document is loaded.
Image& DocCards::Thumb(Node& parent, const std::string& reference, Vector2 size, Label* title, Label* chapter) {
  Box& frame = Factory::Rect(parent, "Thumb");
  Factory::Size(frame, size.x, size.y, 0, 0).SetMinWidth(size.x);
  Image& paper = frame.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  paper.SetSprite(UI::QueltSprites::Rounded(6)).SetMode(Image::Mode::Sliced).SetColor(DocPages::Paper);
  // Keeps a picture that covers the page from reaching beyond the paper.
  frame.node().Add<ClipBox>();
  Image& mark = CreatorUI::Icon(frame, DocRef::IsPdf(reference) ? "picture_as_pdf_lg" : "article_lg",
                                std::min(size.x, size.y) / 2, ColorRole::TextMuted);
  // The paper has a colour of its own whatever the theme, so the sign on it mustn't follow the
  // theme either.
  if (auto* themed = mark.node().Get<UI::QueltThemedImage>()) themed->SetEnabled(false);
  mark.SetColor(DocPages::InkSoft.WithAlpha(0.45f));
  CreatorUI::Loose(mark);
  mark.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  // Comes last, when frame and sign are there to be handed over. The page itself is drawn from
  // OnFrame.
  FirstPages::Add({reference, frame, size.x, mark.node(), title, chapter});
  return paper;
}

Box& DocCards::Card(Node& place, const std::string& reference, bool fresh, const std::string& chapter) {
  Box& card = Plate(place, "Doc", 14, Action<>([reference] { DocReader::Open(reference); }));
  Box& frame = Factory::Rect(card, "First");
  Factory::Size(frame, 72, 102, 0, 0).SetMinWidth(72);
  Factory::Column(frame, 0);
  Box& words = CreatorUI::Column(card, "Words", 4);
  Factory::Size(words, 10, -1, 1, 1).SetMinWidth(10);
  Box& tags = CreatorUI::Row(words, "Tags", 6, UI::QueltPhoneSize::IsPhone() ? 26 : 20);
  KindLabel::InRow(tags, DocRef::KindKey(DocRef::IsPdf(reference)));
  if (fresh)
    CreatorUI::Pill(tags, QueltLoc::Get("docs.kit.fresh"), UI::QueltPaper::At(tags, ColorRole::Accent),
                    UI::QueltPaper::At(tags, ColorRole::TextOnAccent), TextRole::Overline);
  // A first guess, which Correct replaces when the page is loaded.
  Label& title = CreatorUI::Words(words, QueltDocs::NameOf(reference), TextRole::BodyStrong);
  title.SetTags(false).SetWrap(true).SetOverflow(Overflow::Ellipsis).pointerTarget = false;
  Factory::Size(title, 10, 40, 1);
  Label* below = nullptr;
  if (!chapter.empty()) {
    below = &Line(words, chapter, TextRole::Caption, ColorRole::TextMuted, 16);
    // Hidden, not left out, because the title may still change and the chapter may then be worth
    // showing.
    below->node().SetActive(!SameWords(chapter, title.text()));
  }
  // Pushes the line about reading to the lower edge, however short the title is.
  CreatorUI::Spring(words);
  ReadLine(words, reference);
  // Needs both labels, so it follows them, though the page stands before the words. Its place was
  // kept by the frame above.
  Thumb(frame, reference, {72, 102}, &title, below);
  return card;
}

Box& DocCards::Hit(Node& parent, const QueltDocs::Hit& hit, const std::string& typed) {
  // Reference and page are copied, since the hit may be gone by the time of the click. The typed
  // words go along to the reader.
  Box& plate = Plate(parent, "Hit", 12, Action<>([reference = hit.reference, page = hit.page, typed] {
                       DocReader::Open(reference, page, {}, typed);
                     }));
  Factory::Size(plate, -1, 84, 1);
  Thumb(plate, hit.reference, {46, 64}, nullptr, nullptr);
  Box& words = CreatorUI::Column(plate, "Words", 3);
  Factory::Size(words, 10, -1, 1).SetMinWidth(10);
  Box& top = CreatorUI::Row(words, "Top", 8, 22);
  Line(top, hit.title, TextRole::BodyStrong, ColorRole::TextPrimary, 22);
  const Color accent = UI::QueltPaper::At(top, ColorRole::Accent);
  // A chapter that repeats the title would say nothing new.
  if (!hit.chapter.empty() && !SameWords(hit.chapter, hit.title))
    CreatorUI::Pill(top, hit.chapter, accent.WithAlpha(0.14f), accent);
  // The first page goes without saying, but the click still hands it to the reader.
  if (hit.page > 1)
    CreatorUI::Pill(top, QueltLoc::Get("docs.reader.pageN", {hit.page}),
                    UI::QueltPaper::At(top, ColorRole::SurfaceSunken),
                    UI::QueltPaper::At(top, ColorRole::TextSecondary));
  // Styles are taken out first and the typed words marked after that. The other way round, the
  // marks could be taken out as well.
  Label& snippet = CreatorUI::Words(words, DocPages::Rich(DocPages::Unstyled(hit.snippet), typed), TextRole::BodySmall,
                                    ColorRole::TextSecondary);
  // Tags are on here, unlike in the titles, because the marks that Rich makes are tags.
  snippet.SetTags(true).SetWrap(true).SetOverflow(Overflow::Ellipsis).pointerTarget = false;
  Factory::Size(snippet, 10, 36, 1);
  return plate;
}

}  // namespace Quelt::Creator
