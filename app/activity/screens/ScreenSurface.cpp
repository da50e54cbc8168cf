/*
 * Draws what a screen shows onto a canvas in the world. Make creates the glass, PlaceOn gives it
 * its place and size, and Show takes the content, rebuilding when that differs and otherwise just
 * laying it out again. From then on OnLateFrame drives it: it refreshes live values and lists at a
 * fixed pace, moves on to the next picture and retries one that failed. Texts and lists are built
 * first and filled by a refresh afterwards, with the last shown values, language and room version
 * kept to skip work that would change nothing.
 */
#include "app/activity/screens/ScreenSurface.h"

#include "app/activity/screens/ScreenFilm.h"
#include "app/activity/screens/ScreenLinks.h"
#include "app/activity/screens/ScreenValues.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/interface/graphics/Label.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int OverPictures = 5;                  // of canvases, among what one sees through
constexpr float Inset = 0.06f, Smallest = 0.1f;  // a long line becomes small, but is never cut

// Null without a theme; callers then leave the label the font it has. Bold falls back to semi-bold
// where the theme has no bold font.
const Font* FontOf(bool bold, bool semiBold = false) {
  const UI::QueltTheme* theme = UI::QueltThemes::Current();
  if (!theme) return nullptr;
  const auto& fonts = theme->typography;
  if (semiBold) return fonts.semiBold;
  return !bold ? fonts.regular : fonts.bold ? fonts.bold : fonts.semiBold;
}

// Hangs a label from the top edge of its parent at full width. Distances count downwards, hence
// the minus signs.
void Hang(Label& label, float top, float high) {
  label.box().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1});
  label.box().SetOffsetMin({0, -top - high}).SetOffsetMax({0, -top});
}

}  // namespace

// ---- colours and sizes

Color ScreenSurface::Background(std::string_view style) {
  if (style == ScreenBlock::Paper) return {0.957f, 0.937f, 0.894f, 1};
  if (style == ScreenBlock::Scene) return CreatorUI::C(ColorRole::Surface, {0.12f, 0.16f, 0.2f, 1});
  return {0.043f, 0.071f, 0.125f, 1};
}

Color ScreenSurface::Ink(std::string_view style, bool muted) {
  const Color ink = style == ScreenBlock::Paper   ? Color{0.12f, 0.16f, 0.2f, 1}
                    : style == ScreenBlock::Scene ? CreatorUI::C(ColorRole::TextPrimary)
                                                  : Color{0.9f, 0.93f, 0.96f, 1};
  return muted ? ink.WithAlpha(0.62f) : ink;
}

float ScreenSurface::Height(std::string_view size) const {
  // Letters grow with the distance they are read from. From 4 metres the base is 0.044 metres,
  // which makes 88 units for large, 55 for medium and 33 for small letters.
  const float metres = std::clamp(look_.readFrom * 0.011f, 0.018f, 0.4f);
  return metres * (size == ScreenLine::Large ? 2 : size == ScreenLine::Small ? 0.75f : 1.25f) / Unit;
}

// ---- the glass

ScreenSurface& ScreenSurface::Make(bool onPicture) {
  Node& node = Scenes::Active().Add("QueltScreenFace");
  node.Add<EditNoOutline>();
  node.Add<Canvas>([onPicture](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    CanvasPicture::Of(canvas).hasFrontOnly = true;  // its thing may turn to glass
    if (onPicture) canvas.SetOrder(OverPictures);
  });
  node.Add<ClipBox>();
  // Together with the size in PlaceOn, which is divided by Unit, this gives a glass of 2 metres
  // 2000 units of width.
  node.SetLocalScale(One * Unit);
  return node.Add<ScreenSurface>();
}

void ScreenSurface::PlaceOn(const ScreenFace& face) {
  node().SetLocalPose(face.place, face.turn, One * Unit);
  const Vector2 size = face.size / Unit, now = box().size();
  // Less than a hundredth of a unit counts as the same size, which spares a new layout when just
  // the pose has changed.
  if ((size - now).Length() < 0.01f) return;
  box().SetSize(size);
  if (built_) Arrange();
}

void ScreenSurface::Show(const ScreenBlock& look, const ScreenContent& content, bool anew) {
  const bool same = built_ && !anew && content == content_ && look.style == look_.style;
  look_ = look;
  // The look can still differ, for instance in the reading distance, so the layout is done again.
  // For pictures and films that leaves what is in the area alone, and a film goes on.
  if (same) return Arrange();
  content_ = content;
  Build();
}

void ScreenSurface::Build() {
  built_ = true;
  // Clears the children of the glass, so what was kept about the old ones has to be reset with
  // them.
  CreatorUI::Clear(node());
  lines_.clear();
  rows_.clear();
  listed_.clear();
  link_.clear();
  tryAgainAt_ = 0;
  back_ = Factory::Rect(node(), "Back").node().Add<Image>();
  back_->pointerTarget = false;
  back_->SetColor(Background(look_.style));
  Factory::Stretch(back_->box());
  area_ = Factory::Rect(node(), "Area");
  at_ = content_.First();
  if (content_.kind == ScreenContent::Pictures && !content_.pictures.empty()) {
    // Comes before Draw, which takes the size of its sign from the area.
    Arrange();
    return Draw(content_.pictures[at_]);
  }
  Arrange();
}

void ScreenSurface::Arrange() {
  constexpr float BesideWords = 0.15f;
  // Margins follow the shorter side: a glass of 1000 by 500 units has 30 at the edges, and 75 to
  // the left and right of text.
  const float shorter = std::min(box().width(), box().height()), edge = shorter * Inset;
  const float side = content_.kind == ScreenContent::Text ? shorter * BesideWords : edge;
  area_->Fill(side, edge, side, edge);
  if (content_.kind == ScreenContent::Text) BuildLines();
  if (content_.kind == ScreenContent::List) BuildList();
  Refresh();
}

Label& ScreenSurface::Words(Node& parent, float size, bool muted) {
  Label& label = Factory::Rect(parent, "Line").node().Add<Label>();
  label.pointerTarget = false;
  label.SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle).SetSize(size).SetAutoSize(size * Smallest, size);
  label.SetColor(Ink(look_.style, muted));
  // Goes by the final size and not by the kind of line, so a medium line that was scaled up far
  // enough is bold too. The factor leaves room for rounding.
  if (const Font* font = FontOf(size >= Height(ScreenLine::Large) * 0.99f)) label.SetFont(*font);
  return label;
}

void ScreenSurface::Refresh() {
  nextRefresh_ = Clock::RealTime() + RefreshSeconds;
  if (content_.kind == ScreenContent::Text) RefreshLines();
  if (content_.kind == ScreenContent::List) RefreshList();
  // Has to come last: both refreshes above compare with the language shown before to see whether
  // their words must be set again.
  language_ = QueltLoc::Language();
}

std::optional<Readable::Words> ScreenSurface::ToRead() const {
  Readable::Words words{box().Corners()};
  if (content_.kind == ScreenContent::Text) {
    words.lines = static_cast<float>(lines_.size());
    words.filled = FilledByLines();
  }
  // One more for the heading. Pictures and films leave the count at 0 and so offer nothing to
  // read.
  if (content_.kind == ScreenContent::List) words.lines = static_cast<float>(rows_.size() + 1);
  return words.lines > 0 ? std::optional(words) : std::nullopt;
}

void ScreenSurface::OnLateFrame() {
  const double now = Clock::RealTime();
  // Everything below waits for the same pace, so a change of picture or a retry can come up to
  // about 0.4 seconds late.
  if (now < nextRefresh_) return;
  Refresh();
  if (!content_.Changes()) {
    if (tryAgainAt_ > 0 && now >= tryAgainAt_) Draw(content_.pictures[at_]);
    return;
  }
  if (now < drawnAt_ + content_.every) return;
  // Wraps around after the last picture. Changes() must not hold for an empty list, as this would
  // divide by zero.
  at_ = (at_ + 1) % content_.pictures.size();
  Draw(content_.pictures[at_]);
}

// ---- lines

// Together they fill the height, but none grows beyond three times its size.
void ScreenSurface::BuildLines() {
  constexpr float Spacing = 1.3f, Filled = 0.92f, Largest = 3;
  CreatorUI::Clear(*area_);
  lines_.clear();
  float sum = 0;
  for (const ScreenLine& line : content_.lines) sum += Height(line.size) * Spacing;
  if (sum <= 0) return;
  // One large line of 88 and one medium of 55 need 185.9 units with spacing. An area 500 high
  // gives a scale of 2.47; one 800 high would give 3.96, which is held at 3. What remains is split
  // above and below.
  const float scale = std::min(Filled * area_->height() / sum, Largest);
  float top = (area_->height() - sum * scale) / 2;
  for (const ScreenLine& line : content_.lines) {
    const float size = Height(line.size) * scale;
    Label& label = Words(*area_, size, line.size == ScreenLine::Small);
    Hang(label, top, size * Spacing);
    top += size * Spacing;
    lines_.push_back({label, size, {}});
  }
  // The new labels have no text yet. Forgetting the language makes the next refresh fill them,
  // even those without values.
  language_.clear();
}

// A line whose values are the same reads the same.
void ScreenSurface::RefreshLines() {
  const bool anew = language_ != QueltLoc::Language();
  bool changed = false;
  for (size_t i = 0; i < lines_.size(); ++i) {
    // Read stands first in the condition so that the stored values are brought up to date even
    // when the language alone would be reason enough.
    if (!ScreenValues::Read(content_.lines[i].values, look_.RoomValues(), lines_[i].values) && !anew) continue;
    lines_[i].label->SetText(ScreenValues::Fill(content_.lines[i].text.Get(), lines_[i].values));
    changed = true;
  }
  if (changed) FitLines();
}

// A line that is too long has smaller letters. Those of the less important lines are smaller still.
void ScreenSurface::FitLines() {
  constexpr float Step = 0.85f;
  std::vector<Line*> lines;
  for (Line& line : lines_) lines.push_back(&line);
  std::ranges::stable_sort(lines, std::greater(), [](const Line* line) { return line->size; });
  float most = lines.empty() ? 0 : lines.front()->size, least = most;
  for (size_t i = 0; i < lines.size(); ++i) {
    Line& line = *lines[i];
    // Runs from large to small, and a step down in size lowers the limit. If a large line of 200
    // had to shrink to 100, a medium one of 125 may have at most 85. Lines of equal size share one
    // limit.
    if (i > 0 && line.size < lines[i - 1]->size) most = std::min(line.size, Step * least);
    line.label->SetAutoSize(line.size * Smallest, most);
    // The size that the layout really chose, which is why the label's limits must be set first.
    least = std::min(least, line.label->layout().size());
  }
}

Vector2 ScreenSurface::FilledByLines() const {
  Vector2 filled;
  for (const Line& line : lines_) {
    // A line may have been broken by its own text, so the widest part counts. Height is taken from
    // the boxes, with their spacing.
    for (const TextLayout::Line& set : line.label->layout().lines()) filled.x = std::max(filled.x, set.width);
    filled.y += line.label->box().height();
  }
  return {std::min(filled.x / box().width(), 1.0f), std::min(filled.y / box().height(), 1.0f)};
}

// ---- lists

void ScreenSurface::BuildList() {
  constexpr float Heading = 1.4f, Spacing = 1.3f, Filled = 0.96f, Largest = 1.8f;
  CreatorUI::Clear(*area_);
  rows_.clear();
  const int most = content_.Rows();
  const float medium = Height(ScreenLine::Medium);
  const float needed = Heading * medium + Spacing * medium * static_cast<float>(most);
  // With medium letters of 55 and five rows the list needs 434.5 units. An area 600 high scales
  // that by 1.33, to letters of about 73.
  const float size = medium * std::min(Filled * area_->height() / needed, Largest);
  heading_ = Words(*area_, size, false);
  if (const Font* font = FontOf(false, true)) heading_->SetFont(*font);
  heading_->SetTags(false);
  Hang(*heading_, 0, size * Heading);
  // Takes the place of the first row, which is blank whenever this has words.
  empty_ = Words(*area_, size * 0.8f, true);
  Hang(*empty_, size * Heading, size * Spacing);
  for (int i = 0; i < most; ++i)
    BuildRow(static_cast<size_t>(i), size * (Heading + Spacing * static_cast<float>(i)), size * Spacing, size);
  // Makes the next refresh fill the new rows, though nothing in the room has changed.
  listedAt_ = -1;
  listed_.clear();
}

void ScreenSurface::BuildRow(size_t index, float top, float high, float size) {
  Image& mine = Factory::Rect(*area_, "Mine").node().Add<Image>();
  mine.pointerTarget = false;
  mine.SetColor(CreatorUI::C(ColorRole::Accent, {0, 1, 1, 1}).WithAlpha(0.22f));
  const float width = area_->width();
  mine.box().SetAnchors({0, 1}, {1, 1}).SetOffsetMin({0, -top - high}).SetOffsetMax({0, -top});
  const auto words = [&](bool muted, AlignX align, float from, float to) {
    Label& label = Words(*area_, size, muted);
    // Names come from people and things, so tags in them are shown as they are written.
    label.SetTags(false).SetOverflow(Overflow::Ellipsis).SetAlign(align, AlignY::Middle);
    Hang(label, top, high);
    // Shares of the width, measured from the left and from the right: names run from 3 to 65
    // percent, values from 60 to 97.
    label.box().SetOffsetMin({from * width, -top - high}).SetOffsetMax({-to * width, -top});
    return Ref<Label>(label);
  };
  rows_.push_back({mine.node(), words(false, AlignX::Left, 0.03f, 0.35f), words(true, AlignX::Right, 0.6f, 0.03f)});
  rows_.back().mine->SetActive(false);
}

// Lists tell of people and things that the room knows: while nothing changes there, they say the same.
void ScreenSurface::RefreshList() {
  // The exchange stores the new version in any case, also when it is the language that forces the
  // list to be read again.
  if (std::exchange(listedAt_, *ScreenLists::Version) == *ScreenLists::Version && language_ == QueltLoc::Language())
    return;
  const ScreenLists::Source* source = ScreenLists::Get(content_.source.value_or(""));
  const std::string target = content_.target.value_or(""), title = content_.title.Get();
  ScreenLists::Rows rows;
  if (source) rows = source->rows(target, rows_.size());
  heading_->SetText(!title.empty() ? title : source ? source->say(target) : "");
  empty_->SetText(rows.empty() ? QueltLoc::Get("screens.list.empty") : "");
  for (size_t i = 0; i < rows_.size(); ++i) {
    const ScreenLists::Row row = i < rows.size() ? rows[i] : ScreenLists::Row();
    // Rows that have run out are not skipped, so that they lose the words and the mark they had.
    if (i < listed_.size() && i < rows.size() && listed_[i] == row) continue;
    rows_[i].mine->SetActive(row.mine);
    rows_[i].left->SetText(i < rows.size() ? std::to_string(row.place ? row.place : i + 1) + ".  " + row.left : "");
    rows_[i].right->SetText(row.right);
  }
  listed_ = std::move(rows);
}

// ---- pictures and films

void ScreenSurface::Draw(const std::string& link) {
  drawnAt_ = Clock::RealTime();
  // Read before it is reset: after a failure the sign stays visible during the next attempt
  // instead of blinking.
  const bool wasMissing = std::exchange(tryAgainAt_, 0) > 0;
  // Also removes the image that an earlier load may still wait to fill; Load notices that and
  // drops its result.
  CreatorUI::Clear(*area_);
  picture_ = nullptr;
  film_ = nullptr;
  // A refused link leaves the glass empty and sets no time for another attempt.
  link_ = ScreenLinks::MayFetch(link) ? link : "";
  if (link_.empty()) return;
  Box& frame = Factory::Rect(*area_, "Frame");
  Factory::Stretch(frame);
  if (ScreenContent::IsFilm(link)) {
    film_ = ScreenFilm::Play(frame, link);
    return;
  }
  const float size = std::min(area_->width(), area_->height()) / 4;
  // A sign that a picture belongs there. One that is still loading needs none: the glass is dark until then.
  Image& missing = UI::QueltIconSprites::Make(frame, "Missing", "image", size, Ink(look_.style, true));
  missing.SetEnabled(wasMissing);
  Image& picture = Factory::Rect(frame, "Picture").node().Add<Image>();
  picture.pointerTarget = false;
  // Transparent until the sprite is there, as an image without one would be a white area.
  picture.SetKeepsAspect(true).SetColor({1, 1, 1, 0});
  Factory::Stretch(picture.box());
  Load(link, picture, missing).Forget();
}

Task<> ScreenSurface::Load(std::string link, Ref<Image> into, Ref<Image> missing) {
  const Own<Sprite> loaded = co_await CreatorPictures::Get(std::move(link));
  // The glass may have moved on or gone while this waited. The image lies within it, so this check
  // must come before members are touched.
  if (!into) co_return;
  if (!loaded) {
    tryAgainAt_ = Clock::RealTime() + TryAgain;
    if (missing) missing->SetEnabled(true);
    co_return;
  }
  into->SetSprite(loaded).SetColor({1, 1, 1, 1});
  if (missing) missing->SetEnabled(false);
  picture_ = into;
}

}  // namespace Quelt::Creator
