/*
 * Shows what has no timeline: pictures, the pages of documents, texts and plain signs. Pictures
 * and documents share one path: Build makes a frame with the art in it, Load asks for a picture,
 * and Show sets it and reports arrival or failure. Documents replace Load to fetch a list of pages
 * first, and then send each page they open through the same Show. Drag and Zoom only change shift_
 * and zoom_, which Apply limits and puts on the frame. Texts and signs are complete when Build
 * returns.
 */
#include "app/making/library/preview/QueltPreviewStills.h"

#include "app/backend/client/ApiConnection.h"
#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/LitStage.h"
#include "app/making/library/LibraryItem.h"
#include "app/space/media/QueltPdfLibrary.h"
#include "base/Text.h"
#include "engine/device/Texture.h"
#include "engine/input/Keyboard.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;
using Kind = QueltPreviewRequest::Kind;

namespace {

Box& Loose(Box& box, float margin) {
  Factory::Stretch(box, margin);
  Factory::Size(box).SetIgnored(true);
  return box;
}

// As far as they can be read, at full strength.
Color Written(const std::optional<std::string>& colour, const Color& usual) {
  return QueltTheme::TryHex(colour.value_or("")).value_or(usual).WithAlpha(1);
}

// The room in the evening, and how the lamp lights it.
void ShowLight(Box& panel, const Color& colour) {
  constexpr Color Evening{0.10f, 0.12f, 0.20f, 0.78f};
  const auto add = [&](const char* name, const Own<Sprite>& sprite, const Color& tint) -> Image& {
    return Factory::Rect(panel, name).node().Add<Image>([&](Image& made) {
      made.SetSprite(sprite).SetColor(tint);
      made.pointerTarget = false;
    });
  };
  Loose(add("Evening", QueltSprites::Rounded(10), Evening).SetMode(Image::Mode::Sliced).box(), 0);
  // Measured by the height alone, so the glow stays round in a panel of any shape. At a height of
  // 400 the outer circle is 460 across and the inner one 253, and the tint lies twice where they
  // overlap.
  const float across = 1.15f * panel.height();
  for (const float share : {1.0f, 0.55f}) {  // brighter towards the lamp
    Image& glow = add("Glow", QueltSprites::SoftCircle(150), colour);
    Factory::Size(glow).SetIgnored(true);
    glow.box()
        .SetAnchors({0.5f, 0.5f})
        .SetPivot({0.5f, 0.5f})
        .SetAnchoredPosition({})
        .SetSize(Vector2{across, across} * share);
  }
}

std::string Or(const std::optional<std::string>& text, std::string_view usual) {
  // A missing text and an empty one are treated alike, so the text is only dereferenced when it
  // has a value.
  return text.value_or("").empty() ? std::string(usual) : *text;
}

}  // namespace

// ---- pictures

void QueltPreviewImageStage::Build(Box& panel, const QueltTheme&) {
  Frame = Loose(Factory::Rect(panel, "Frame"), 14);
  Box& art = Loose(Factory::Rect(*Frame, "Art"), 0);
  Art = art.node().Add<Image>([](Image& made) {
    // Transparent until Show has a picture; Facts reads this alpha to tell loading from shown.
    made.SetKeepsAspect(true).SetColor({1, 1, 1, 0});
    made.pointerTarget = false;
  });
  Busy(panel);
  // Comes last, because Load may call Show or Fail at once, and these need Art and the label from
  // Busy. Documents run their own Load here.
  Load();
}

void QueltPreviewImageStage::Load() {
  // The poster stands in only where there is no link; otherwise the picture itself is fetched.
  if (Item.link.empty() && Item.poster) return Show(Item.poster);
  ApiConnection* backend = ApiConnection::Instance.Get();
  if (!backend || Item.link.empty()) return Fail();
  backend->getCachedImage(Item.link, Art.Get(), nullptr, {this, [this] {
                                                            if (!Art) return;
                                                            auto* from = ApiConnection::Instance.Get();
                                                            // The connection's default image in Art means that
                                                            // the real one did not come. It is turned into null,
                                                            // so that Show reports a failure instead of
                                                            // presenting the substitute.
                                                            const bool missing =
                                                                from && Art->sprite() == from->defaultImage;
                                                            Show(missing ? nullptr : Art->sprite());
                                                          }});
}

void QueltPreviewImageStage::Show(const Own<Sprite>& picture) {
  if (!Art) return;
  Art->SetSprite(picture);
  Art->SetColor({1, 1, 1, picture ? 1.0f : 0.0f});
  if (picture)
    Arrive();
  else
    Fail();
}

std::string QueltPreviewImageStage::Facts() {
  if (Failed()) return QueltLoc::Get("preview.failed");
  if (!Art || !Art->sprite() || Art->color().a <= 0) return QueltLoc::Get("preview.loading");
  const Texture* picture = Art->sprite()->texture();
  // Without a link only the poster is shown, and no size is given for it.
  if (Item.link.empty() || !picture) return {};
  return QueltLoc::Get("preview.factsImage", {picture->width(), picture->height()});
}

void QueltPreviewImageStage::Drag(Vector2 by) {
  // May go too far here; Apply brings it back within bounds.
  shift_ = shift_ + by;
  Apply();
}

void QueltPreviewImageStage::Zoom(float by) {
  // Zooming multiplies, so a step feels alike at every size: 0.1 leads from 1 to 1.1 and from 2 to
  // 2.2. It stays between 1 and Largest.
  zoom_ = std::clamp(zoom_ * (1 + by), 1.0f, Largest);
  if (zoom_ <= 1.001f) shift_ = {};
  Apply();
}

void QueltPreviewImageStage::Recentre() {
  zoom_ = 1;
  shift_ = {};
  Apply();
}

void QueltPreviewImageStage::Apply() {
  if (!Frame) return;
  // Half of what the frame gains by its scale is how far it may move to either side. A width of
  // 400 at zoom 3 becomes 1200, which leaves 400 each way; at zoom 1 there is no room at all.
  const Vector2 room = Frame->size() * ((zoom_ - 1) / 2);
  shift_ = {std::clamp(shift_.x, -room.x, room.x), std::clamp(shift_.y, -room.y, room.y)};
  Frame->node().SetLocalScale(One * zoom_);
  Frame->SetAnchoredPosition(shift_);
}

// ---- documents

void QueltPreviewDocStage::Build(Box& panel, const QueltTheme& theme) {
  panel_ = panel;
  // The pill hangs beside the panel, under its parent if there is one, so that raising the panel's
  // foot in Take makes room for it. It has to exist before the base Build, which already starts
  // Load.
  BuildPill(panel.node().parent() ? *panel.node().parent() : panel.node(), theme);
  QueltPreviewImageStage::Build(panel, theme);
}

void QueltPreviewDocStage::BuildPill(Node& under, const QueltTheme& theme) {
  Image& pill = QueltCardFactory::Plain(Factory::Panel(under, "Pages", ColorRole::Surface, 22));
  pill.SetColor(theme.palette.surface.WithAlpha(0.92f));
  pill.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize({252, 46}).SetAnchoredPosition({0, 22});
  Factory::Size(pill).SetIgnored(true);
  Factory::Row(pill, 4, {4, 4, 2, 2}, Align::MiddleCenter);
  auto arrow = [&](std::string name, std::string_view icon, std::string_view tip, int step) -> Button& {
    QueltButton& made = QueltCardFactory::IconButton(pill, std::move(name), icon, 38, tip, 1);
    // The step is added to the page that is open at the time of the click; Open keeps the sum
    // within the document.
    made.clicked.Listen({this, [this, step] { Open(at_ + step); }});
    return made;
  };
  back_ = arrow("PagePrevious", "chevron_left", "pdf.previous", -1);
  Label& counter = Factory::Text(pill, "Counter", TextRole::BodySmall, "", "", Align::MiddleCenter);
  counter.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
  counter.SetWrap(false);
  Factory::Size(counter, -1, -1, 1);
  counter_ = counter;
  next_ = arrow("PageNext", "chevron_right", "pdf.next", 1);
  pill_ = pill.box();
  // Hidden until Tick sees more than one page.
  pill.node().SetActive(false);
}

void QueltPreviewDocStage::Load() {
  int doc = 0;
  // The item carries either a record from a space or a file from the library. With anything else
  // the number stays 0.
  if (const auto* record = std::any_cast<TPDocument>(&Item.data)) {
    doc = QueltPdfLibrary::DocOf(*record);
  } else if (const auto* file = std::any_cast<Quelt::Library::LibraryItem>(&Item.data)) {
    doc = file->id;
    // The file's own page count is handed over before the pages are asked for.
    QueltPdfLibrary::Remember(doc, file->pages);
  }
  QueltPdfLibrary::Pages(doc, {this, &QueltPreviewDocStage::Take});
}

void QueltPreviewDocStage::Take(const std::vector<QueltPdfPage>& pages) {
  pages_ = pages;
  if (pages_.empty()) return Fail("pdf.unavailable");
  if (Several() && panel_) panel_->SetOffsetMin(panel_->offsetMin() + Vector2{0, PillRoom});
  Open(1);
}

void QueltPreviewDocStage::Open(int page) {
  if (pages_.empty()) return;
  // Each call takes a new number, and an answer with an older one is dropped. If page 2 is asked
  // for and then page 3, a late picture of page 2 no longer replaces page 3.
  const int last = static_cast<int>(pages_.size()), turn = ++turn_;
  at_ = std::clamp(page, 1, last);
  auto url = [this](int number) { return pages_[static_cast<size_t>(number - 1)].url; };
  QueltPdfLibrary::Picture(url(at_), {this, [this, turn, last, url](const Own<Sprite>& picture) {
                                        if (turn != turn_) return;
                                        Show(picture);
                                        if (!picture) return;
                                        // A new page starts whole, without the zoom and shift of
                                        // the one before.
                                        Recentre();
                                        // The neighbours are requested only once the wanted page
                                        // is there, so they don't compete with it. No listener is
                                        // given, as they are not to be shown yet.
                                        if (at_ < last) QueltPdfLibrary::Picture(url(at_ + 1));
                                        if (at_ > 1) QueltPdfLibrary::Picture(url(at_ - 1));
                                      }});
}

void QueltPreviewDocStage::Tick() {
  if (!pill_) return;
  // Pill, arrows and counter are worked out from pages_ and at_ in each frame, so Open and Take
  // needn't update them.
  pill_->node().SetActive(Several());
  if (!Several()) return;
  const int last = static_cast<int>(pages_.size());
  back_->SetInteractable(at_ > 1);
  next_->SetInteractable(at_ < last);
  counter_->SetText(QueltLoc::Get("pdf.pageShort", {at_, last}));
  if (Keyboard::WentDown(Key::Right) || Keyboard::WentDown(Key::PageDown))
    Open(at_ + 1);
  else if (Keyboard::WentDown(Key::Left) || Keyboard::WentDown(Key::PageUp))
    Open(at_ - 1);
}

std::string QueltPreviewDocStage::Facts() {
  const int count = static_cast<int>(pages_.size());
  if (Several()) return QueltLoc::Get("pdf.pages", {count});  // which one it is stands below the page
  // A single page has no pill, so its place is told here.
  if (count > 0) return QueltPdfLibrary::Saying(at_, count);
  return QueltLoc::Get(Failed() ? "pdf.unavailable" : "preview.loading");
}

// ---- texts

void QueltPreviewTextStage::Build(Box& panel, const QueltTheme&) {
  const auto* record = std::any_cast<TPTexte>(&Item.data);
  body_ = record ? record->Text.value_or("") : "";
  // Without words of its own the item shows its title, and without that the name of its kind, so
  // the panel isn't left blank.
  if (body_.empty()) body_ = Item.title.empty() ? QueltLoc::Get(QueltObjectKinds::Key(Kind::Text)) : Item.title;
  Label& words = Factory::Text(panel, "Words", TextRole::Heading, "", body_, Align::MiddleCenter);
  Loose(words.box(), 28);
  words.pointerTarget = false;
  auto* themed = words.node().Get<QueltThemedText>();
  // The themed part gives up size and colour before both are set below; otherwise it could put its
  // own in their place.
  themed->keepAuthoredSize = true;
  themed->manageColor = false;
  words.SetTags(false).SetWrap(true).SetOverflow(Overflow::Ellipsis).SetSize(44);
  const Color ink = QueltPaper::At(panel.node(), ColorRole::TextPrimary);
  words.SetColor(QueltPaper::Legible(panel.node(), Written(record ? record->Couleur : std::nullopt, ink)));
}

std::string QueltPreviewTextStage::Facts() {
  return QueltLoc::Get("preview.factsText", {Text::Length(body_), Text::Split(body_, " ").size()});
}

// ---- the others

void QueltPreviewMarkStage::Build(Box& panel, const QueltTheme& theme) {
  const Color usual = QueltObjectKinds::Colour(Item.kind, &theme);
  if (const auto* lamp = std::any_cast<Lumiere>(&Item.data)) {
    // The glow is added first, so that the sign lies on top of it.
    ShowLight(panel, Written(lamp->Color, usual));
    Mark(panel, QueltObjectKinds::Art(Item.kind), Quelt::Creator::LitStage::Ink, 110);
    return;
  }
  Mark(panel, QueltObjectKinds::Art(Item.kind), QueltPaper::Legible(panel.node(), usual), 110);
  Label& says =
      Factory::Text(panel, "Says", TextRole::BodySmall, QueltObjectKinds::Key(Item.kind), "", Align::MiddleCenter);
  says.node().Get<QueltThemedText>()->SetColor(ColorRole::TextMuted);
  says.pointerTarget = false;
  // The sign is 110 high and reaches 55 below the middle, so words placed 86 below it stay clear.
  says.box().SetAnchors({0, 0.5f}, {1, 0.5f}).SetSizeDelta({0, 24}).SetAnchoredPosition({0, -86});
  Factory::Size(says).SetIgnored(true);
}

std::string QueltPreviewMarkStage::Facts() {
  const auto* lamp = std::any_cast<Lumiere>(&Item.data);
  if (!lamp) return QueltLoc::Get(QueltObjectKinds::Key(Item.kind));
  // Each missing value has its substitute: the name of the kind, an intensity of 1, and a dash for
  // the colour.
  return QueltLoc::Get("preview.factsLight", {Or(lamp->Type, QueltLoc::Get(QueltObjectKinds::Key(Item.kind))),
                                              Or(lamp->Intensity, "1"), Or(lamp->Color, "-")});
}
