/*
 * Dresses panels and older controls in the current theme, and helps lists to share their room and
 * their rows. Lengths are written in design units and multiplied by `s`, which Scale works out
 * from the screen and the canvas. Corner, Switchify and Listed change nodes in place and find
 * their own earlier parts by name, so that they can be called again. QueltOnTop draws a canvas
 * over the scene, QueltNestedFit divides the height of an outer list among the blocks of its inner
 * ones, and QueltPool keeps released rows for the next filling.
 */
#include "app/interface/widgets/QueltPanelParts.h"

#include <algorithm>
#include <cmath>

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/render/Material.h"

namespace Quelt::UI {

namespace {

int Radius(float s) {
  QueltTheme* theme = QueltThemes::Current();
  return Numbers::RoundToInt((theme ? theme->metrics.radiusMedium : 10) * s);
}

Image& RoundedPlate(Node& node, float s) {
  Image& image = node.Need<Image>();
  image.SetSprite(QueltSprites::Rounded(Radius(s))).SetMode(Image::Mode::Sliced).SetMultiplier(1);
  return image;
}

void NoTint(Node& node) {
  // The skin colours the control from here on; a tint of its own would mix with that.
  if (auto* control = node.Get<Control>()) control->tinted = false;
}

// The words of an older label, as a label of ours: by key, or as they stood, but not in capitals.
void Reword(Label& label, std::string_view key, float s) {
  if (key.empty())
    label.SetText(QueltPanelParts::Sentence(label.text()));
  else
    LocalizedText::Say(&label, key);
  QueltTheme* theme = QueltThemes::Current();
  if (theme && theme->typography.medium) label.SetFont(*theme->typography.medium);
  label.SetEnabled(true);
  label.SetAutoSize(0, 0).SetSize(15 * s).SetAlign(AlignX::Left, AlignY::Middle).SetLetterSpacing(0).SetWrap(false);
  label.node().SetLocalScale(One);
}

}  // namespace

float QueltPanelParts::DrawnWidth() {
  // The width of the largest 16 by 9 area that fits the screen: 2560 by 1080 gives 1920, not 2560.
  return std::min(static_cast<float>(QueltScreen::Width()), static_cast<float>(QueltScreen::Height()) * 16 / 9);
}
float QueltPanelParts::DrawnHeight() {
  return std::min(static_cast<float>(QueltScreen::Height()), static_cast<float>(QueltScreen::Width()) * 9 / 16);
}
// Screen pixels for one design unit: 2560 by 1440 gives 1.33, times the factor of QueltUiScale.
float QueltPanelParts::PointPixels() { return DrawnWidth() / 1920 * QueltUiScale::Factor(); }

float QueltPanelParts::Scale(const Component* on) {
  Canvas* canvas = on ? Canvas::Of(on->node()) : nullptr;
  // Without a canvas, or with one scaled to almost nothing, the division would fail or explode.
  if (!canvas || canvas->Scale() <= 0.01f) return 1;
  // The canvas already enlarges its units, so that is divided out: 1.33 pixels wanted at a canvas
  // scale of 2 give 0.67.
  return std::clamp(PointPixels() / canvas->Scale(), 0.5f, 4.0f);
}

Padding QueltPanelParts::Pad(float left, float right, float top, float bottom, float s) {
  return {Numbers::Round(left * s), Numbers::Round(right * s), Numbers::Round(top * s), Numbers::Round(bottom * s)};
}

void QueltPanelParts::Sheet(Box& panel, float width, float s, bool right) {
  // True counts as 1, the right edge, and false as 0, the left one.
  float side = right;
  panel.SetAnchors({side, 0}, {side, 1}).SetPivot({side, 0.5f});
  // Anchored over the full height, the panel is 260 shorter than its parent, 130 at each end;
  // moved up by 30, it leaves 100 above and 160 below, all times `s`.
  panel.SetAnchoredPosition({(right ? -20 : 96) * s, 30 * s}).SetSizeDelta({width * s, -260 * s});
}

void QueltPanelParts::Spacer(Node& parent) {
  // With a flexible width of 1 it takes up the width that the row has left.
  QueltUIFactory::Size(QueltUIFactory::Rect(parent, "Spacer").node(), -1, -1, 1);
}

QueltPanelParts::HeadRow QueltPanelParts::Head(Node& card, std::string_view titleKey, float s) {
  Box& row = QueltUIFactory::Rect(card, "Head");
  QueltUIFactory::Row(row.node(), 10 * s, Pad(18, 12, 12, 10, s));
  QueltUIFactory::Size(row.node(), -1, 58 * s, 1);
  Label& title = QueltUIFactory::Text(row.node(), "Title", TextRole::Subheading, titleKey, "", Align::MiddleLeft);
  // Otherwise the themed text could put the size of its role in place of the one set below.
  title.node().Get<QueltThemedText>()->keepAuthoredSize = true;
  QueltTheme* theme = QueltThemes::Current();
  if (theme && theme->typography.semiBold) title.SetFont(*theme->typography.semiBold);
  title.SetWrap(false).SetSize(19 * s);
  QueltUIFactory::Size(title.node(), -1, 26 * s, 1);
  return {row, title};
}

std::string QueltPanelParts::Sentence(std::string_view text) {
  std::string words = Text::Trim(text);
  // Only a text wholly in capitals is changed: "SAVE FILE" becomes "Save file", while "Save File"
  // is merely trimmed. A blank text comes back as it was.
  if (words.empty() || words != Text::Upper(words)) return words.empty() ? std::string(text) : words;
  std::string lower = Text::Lower(words);
  return Text::Upper(Text::Part(lower, 0, 1)) + Text::Part(lower, 1);
}

void QueltPanelParts::Says(Node* node, std::string_view tooltipKey) {
  if (node && !tooltipKey.empty()) node->Need<QueltTooltipTarget>().SetKey(tooltipKey);
}

void QueltPanelParts::Hide(Node& node) {
  for (Node* child : node.children()) {
    // These names belong to the parts added here and must outlast a second call. Grandchildren are
    // not touched.
    if (child->name == "Glyph" || child->name == "Mark" || child->name == "Edge") continue;
    if (auto* image = child->Get<Image>()) image->SetEnabled(false);
    if (auto* label = child->Get<Label>()) label->SetEnabled(false);
  }
}

Label& QueltPanelParts::Glyph(Node& node, char32_t glyph, float size) {
  // A glyph from an earlier call is used again, so that no second one lies over it.
  Node* child = node.Child("Glyph");
  if (Label* label = child ? child->Get<Label>() : nullptr) {
    std::string text;
    Text::Add(text, glyph);
    label->SetText(text).SetSize(size);
    return *label;
  }
  Label& label = QueltUIFactory::Icon(node, "Glyph", glyph, size);
  QueltUIFactory::Stretch(label.box());
  return label;
}

Node* QueltPanelParts::Tick(Toggle& toggle, Image* track) {
  // The toggle's own mark goes first, then the first child of the track with an image, and only
  // then a new knob. Without a track there is nowhere to put one.
  if (toggle.mark()) return &toggle.mark()->node();
  if (!track) return nullptr;
  for (Node* child : track->node().children()) {
    if (!child->Get<Image>()) continue;
    child->SetActive(true);
    return child;
  }
  Node& knob = QueltUIFactory::Rect(track->node(), "Knob");
  knob.Add<Image>();
  return &knob;
}

void QueltPanelParts::Corner(Node* node, Node& head, char32_t glyph, std::string_view tooltipKey, float s,
                             ButtonVariant variant) {
  if (!node) return;
  node->SetParent(&head, Keep::Local);
  node->SetActive(true);
  Image& plate = RoundedPlate(*node, s);
  Hide(*node);
  Label& icon = Glyph(*node, glyph, 19 * s);
  NoTint(*node);
  QueltButtonSkin& skin = node->Need<QueltButtonSkin>();
  skin.variant = variant;
  skin.background = plate;
  skin.icon = icon;
  // The old words are hidden, so the skin gets only the plate and the icon to colour.
  skin.label = nullptr;
  skin.Restyle();
  node->SetLocalScale(One);
  node->Need<Box>().SetSize({38 * s, 38 * s});
  QueltUIFactory::Size(*node, 38 * s, 38 * s, 0, 0);
  Says(node, tooltipKey);
}

void QueltPanelParts::Switchify(Toggle* toggle, std::string_view labelKey, float s, bool trackFirst) {
  QueltTheme* theme = QueltThemes::Current();
  // Without a theme the toggle stays wholly as it was, rather than half changed.
  if (!toggle || !theme) return;
  Node& root = toggle->node();
  root.SetLocalScale(One);
  Label* label = root.Below<Label>();
  auto* track = dynamic_cast<Image*>(toggle->target.Get());
  // Tick asks the toggle for its mark, so it has to run before the mark is taken away. Without a
  // mark the toggle no longer shows or hides the knob, which QueltSwitch then handles.
  Node* knob = Tick(*toggle, track);
  toggle->SetMark(nullptr);
  toggle->tinted = false;

  if (label) {
    Reword(*label, labelKey, s);
    label->SetColor(theme->palette.textPrimary);
    if (trackFirst) {
      label->SetOverflow(Overflow::Ellipsis);
      // A least width of 0 lets the row squeeze the label until its ellipsis shows.
      label->node().Need<LayoutSize>().SetMinWidth(0).SetPreferredWidth(-1).SetFlexibleWidth(0);
    } else {
      // Room on the right for the track of 52 and a gap of 10.
      label->box().Fill(0, 0, 62 * s, 0);
    }
  }
  if (track) {
    track->SetSprite(QueltSprites::Rounded(Numbers::RoundToInt(14 * s))).SetMode(Image::Mode::Sliced);
    track->SetColor(theme->palette.surfaceSunken);
    Box& box = track->box();
    box.SetSize({52 * s, 28 * s});
    track->node().SetLocalScale(One);
    // In a row the layout places the track; otherwise it is pinned to the right edge, in the space
    // that the label left free.
    if (trackFirst)
      QueltUIFactory::Size(track->node(), 52 * s, 28 * s, 0);
    else
      box.SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetAnchoredPosition({0, 0});
  }
  Image* knobImage = nullptr;
  if (knob && track) {
    // The mark may have hung elsewhere, but the positions of the knob count from the left edge of
    // the track.
    knob->SetParent(&track->node(), Keep::Local);
    knob->SetActive(true);
    knobImage = knob->Get<Image>();
    if (knobImage) {
      knobImage->SetEnabled(true);
      knobImage->SetSprite(QueltSprites::Circle(64)).SetMode(Image::Mode::Whole).SetColor(theme->palette.textSecondary);
    }
    knob->Need<Box>().SetAnchors({0, 0.5f}).SetPivot({0.5f, 0.5f}).SetSize({20 * s, 20 * s});
    knob->SetLocalScale(One);
  }
  QueltSwitch& look = root.Need<QueltSwitch>();
  look.toggle = Ref<Toggle>(toggle);
  look.track = Ref<Image>(track);
  look.knob = Ref<Image>(knobImage);
  // Centres of the knob: 14 is half the track's height, and 38 is 52 - 14. A knob of 20 thus keeps
  // 4 free at either end.
  look.offPosition = 14 * s;
  look.onPosition = 38 * s;
  look.Refresh(true);
  if (trackFirst) {
    OnlyLayout<RowLayout>(root);
    QueltUIFactory::Row(root, 12 * s);
    if (track) track->node().SetIndex(0);
    if (label) label->node().SetIndex(INT32_MAX);
    root.Need<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Free);
  }
  QueltUIFactory::Size(root, -1, 34 * s, trackFirst ? 0 : 1, 0);
}

void QueltPanelParts::Listed(Node& row, char32_t glyph, std::string_view labelKey, float s) {
  if (!QueltThemes::Current()) return;
  Image& plate = RoundedPlate(row, s);
  for (Node* child : row.children()) {
    Image* image = child->name == "Mark" || child->name == "Edge" ? nullptr : child->Get<Image>();
    if (image) image->SetEnabled(false);
  }
  Label* label = nullptr;
  // The icon is a label too. After a first call it could be taken for the words of the row.
  for (Label* found : row.AllBelow<Label>()) {
    if (found->node().name == "Mark") continue;
    label = found;
    break;
  }
  if (label) {
    label->node().SetActive(true);
    Reword(*label, labelKey, s);
    label->SetOverflow(Overflow::Ellipsis);
    // On the left, 48 is the icon's inset of 16, its width of 22 and a gap of 10.
    label->box().Fill(48 * s, 0, 14 * s, 0);
  }
  Node* mark = row.Child("Mark");
  // A mark that is already there keeps its glyph and place; `glyph` counts only for a new one.
  if (!mark) {
    Label& icon = QueltUIFactory::Icon(row, "Mark", glyph, 19 * s);
    icon.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetSize({22 * s, 22 * s}).SetAnchoredPosition({16 * s, 0});
    mark = &icon.node();
  }
  NoTint(row);
  QueltButtonSkin& skin = row.Need<QueltButtonSkin>();
  skin.variant = ButtonVariant::Ghost;
  skin.background = plate;
  skin.label = Ref<Label>(label);
  skin.icon = Ref<Label>(mark->Get<Label>());
  skin.Restyle();
  row.SetLocalScale(One);
  row.Need<Box>().SetSize(1, 46 * s);
  QueltUIFactory::Size(row, -1, 46 * s, 1);
}

// ---- on top

void QueltOnTop::Apply(Node* root) {
  if (!root) return;
  Canvas* canvas = root->Get<Canvas>();
  // Only a canvas in the world is raised, and one that is higher already keeps its order.
  if (canvas && canvas->kind() == Canvas::Kind::World && canvas->order() < Order) canvas->SetOrder(Order);
  // One copy for each shared material, so that graphics which shared one still do. `made` knows
  // the copies themselves: a second Apply would otherwise copy a copy.
  static PerRun<std::map<const Material*, Own<Material>>> copies;
  static PerRun<std::vector<const Material*>> made;
  for (Graphic* graphic : root->AllBelow<Graphic>()) {
    bool text = dynamic_cast<Label*>(graphic);
    const Own<Material>& shared = graphic->material();
    if (!text && !(shared == graphic->CommonMaterial())) continue;  // it has one of its own
    if (!shared || std::find(made->begin(), made->end(), shared.Get()) != made->end()) continue;
    Own<Material>& copy = (*copies)[shared.Get()];
    if (!copy) {
      copy = shared->Copy();
      copy->name = text ? shared->name + " (on top)" : "QueltOnTop (UI)";
      copy->Set("_ZTest", 8.0f);  // always
      made->push_back(copy.Get());
    }
    graphic->SetMaterial(copy);
  }
}

// ---- nested lists

void QueltNestedFit::Register(ScrollView* outer, Box* inner) {
  // A list can't be nested in itself; this happens when a search for lists below finds the outer
  // one too.
  if (!outer || !inner || &inner->node() == &outer->node()) return;
  QueltNestedFit& fit = outer->node().Need<QueltNestedFit>();
  fit.outer_ = Ref<ScrollView>(outer);
  fit.inners_.push_back({.scroll = Ref<Box>(inner)});
}

LayoutSize* QueltNestedFit::FindBlock(const Inner& inner) const {
  Node& content = outer_->content()->node();
  // The nearest node around the list that asks for a height of its own is the one to make smaller.
  // If there is none yet, the search is repeated in the next frame.
  for (Node* node = &inner.scroll->node(); node && node != &content; node = node->parent()) {
    auto* size = node->Get<LayoutSize>();
    if (size && !size->ignored() && size->height().preferred > 0) return size;
  }
  return nullptr;
}

// What stands beside a list in a row may be as high: below that, a smaller list would make nothing smaller.
float QueltNestedFit::LeastOf(const Inner& inner) const {
  // A neighbour that holds a registered list can shrink as well, so its height sets no limit.
  const auto givesWay = [this](const Node& other) {
    return std::ranges::any_of(inners_, [&](const Inner& one) { return one.scroll->node().IsBelow(other); });
  };
  // A block that never wanted as much as Least is already as small as it gets.
  float least = std::min(inner.wanted, Least);
  for (Node* node = &inner.block->node(); node != &outer_->content()->node(); node = node->parent()) {
    if (!node->parent()->Get<RowLayout>()) continue;
    float highest = 0;
    for (Node* other : node->parent()->children()) {
      const auto* size = other->Get<LayoutSize>();
      if (other != node && other->active() && other->Get<Box>() && !(size && size->ignored()) && !givesWay(*other))
        highest = std::max(highest, Layout::Preferred(*other->Get<Box>(), 1));
    }
    // The height in the row if the block had all it wants: what was taken from it so far is added
    // again.
    const float own = Layout::Preferred(*node->Get<Box>(), 1) + inner.wanted - inner.applied;
    // At 400 against a neighbour of 300, only 100 can be gained: a block that wants 350 stops at
    // 250.
    least = std::max(least, inner.wanted - std::max(own - highest, 0.0f));
  }
  return least;
}

// Where the outer list has to scroll anyway, it alone does: the inner ones show all that they hold, unless that is very
// long.
void QueltNestedFit::OnLateFrame() {
  if (!outer_ || !outer_->content() || inners_.empty()) return;
  std::erase_if(inners_, [](const Inner& inner) { return !inner.scroll; });
  float height = outer_->viewport()->height();
  if (height < 2) return;
  static std::vector<Inner*> blocks;  // its room serves the next frame
  blocks.clear();
  for (Inner& inner : inners_) {
    if (!inner.scroll->node().shown()) continue;
    if (!inner.block) inner.block = Ref<LayoutSize>(FindBlock(inner));
    if (!inner.block) continue;
    float now = inner.block->height().preferred;
    // A height other than the one last written here was set by somebody else, and is the new wish.
    if (inner.applied < 0 || std::abs(now - inner.applied) > 0.01f) inner.wanted = inner.applied = now;
    // Several lists may stand in one block, whose height must be counted only once.
    if (std::none_of(blocks.begin(), blocks.end(), [&](Inner* other) { return other->block == inner.block; }))
      blocks.push_back(&inner);
  }
  if (blocks.empty()) return;
  // Above 0 the content is too high for the viewport; below 0 there is room to give back.
  float over = Layout::Preferred(*outer_->content(), 1) - height;
  if (std::abs(over) < 0.5f) return;
  float spare = 0;
  for (const Inner* block : blocks) spare += block->applied - LeastOf(*block);
  // Even with each block at its least, the content would not fit.
  const bool scrolls = over > spare + 0.5f;
  const auto whole = [&](const Inner& block) {
    constexpr float MostPages = 2;
    const float now = block.block->node().Get<Box>()->height();  // as it is laid out, like the lists in it
    // Without a list to measure, the sum below is 0 and the block falls back to its least height.
    float more = -now;
    for (const Inner& one : inners_) {
      const auto* list = one.block == block.block ? one.scroll->node().Get<ScrollView>() : nullptr;
      if (list && list->content() && one.scroll->node().shown())
        more = std::max(more, Layout::Preferred(*list->content(), 1) - list->viewport()->height());
    }
    // A block of 300 whose list shows 200 of 500 needs 600. In a viewport of 400 that is granted,
    // being under 800; from 800 on the answer is 0, and the block keeps its own scrolling at its
    // least height.
    const float all = std::ceil(now + more);
    return all < MostPages * height ? all : 0;
  };
  // Only blocks that can still move share the difference: those above their least when it is too
  // tight, those below their wish when there is room.
  const auto gives = std::count_if(blocks.begin(), blocks.end(), [&](Inner* inner) {
    return over > 0 ? inner->applied > LeastOf(*inner) + 0.5f : inner->applied < inner->wanted - 0.5f;
  });
  if (gives == 0 && !scrolls) return;
  bool changed = false;
  for (Inner* block : blocks) {
    const float least = LeastOf(*block);
    // 120 too much over 3 blocks takes 40 from each. What one of them can't give because of its
    // limit is shared out again in the next frame.
    const float next = scrolls ? std::max(whole(*block), least)
                               : std::clamp(block->applied - over / static_cast<float>(gives), least, block->wanted);
    if (std::abs(next - block->applied) < 0.5f) continue;
    block->block->SetMinHeight(next).SetPreferredHeight(next);
    Ref<LayoutSize> same = block->block;
    // Each list in the same block must know the new height, or the next frame would take it for
    // somebody else's wish.
    for (Inner& inner : inners_) {
      if (inner.block == same) inner.applied = next;
    }
    changed = true;
  }
  if (changed) Layout::Mark(outer_->content()->node());
}

// ---- rows used again

Node* QueltPool::Take(Node* content, const Node* row) {
  if (!content || !row) return nullptr;
  QueltPool& pool = content->Need<QueltPool>();
  // Spare rows copied from another template don't fit any more, and are destroyed before the new
  // one is noted.
  if (!(pool.source_ == row)) {
    for (const auto& spare : pool.spare_) {
      if (spare) DestroyNow(*spare);
    }
    pool.spare_.clear();
    pool.source_ = Ref<Node>(const_cast<Node*>(row));
  }
  // Rows that were destroyed while they waited are dropped on the way. One that is left goes to
  // the end of its siblings, so rows stand in the order in which they were taken.
  while (!pool.spare_.empty()) {
    Ref<Node> spare = pool.spare_.back();
    pool.spare_.pop_back();
    if (!spare) continue;
    spare->SetParent(content, Keep::Local);
    spare->SetIndex(INT32_MAX);
    spare->SetActive(true);
    return spare.Get();
  }
  return &row->Copy(content);
}

void QueltPool::ReleaseAll(Node* content) {
  if (!content) return;
  std::vector<Node*> children(content->children().begin(), content->children().end());
  // Backwards, because Take takes from the end: A, B, C are stored as C, B, A and come out as A,
  // B, C again. The copied list stays valid while children go.
  for (auto child = children.rbegin(); child != children.rend(); ++child) {
    if ((*child)->Get<QueltSkeleton::Placeholder>()) {
      (*child)->SetActive(false);
      // A placeholder of the skeleton is no copy of the row, and must not be handed out as one.
      Destroy(**child);
    } else if ((*child)->active()) {
      (*child)->SetActive(false);
      // Inactive children are passed over: one of them may be waiting here already, and stored
      // twice it would be handed out twice.
      content->Need<QueltPool>().spare_.push_back(*child);
    }
  }
}

bool QueltPool::Holding(const Node* row) {
  // A released row stays below its content, so the pool is found through the parent. Being
  // inactive alone wouldn't prove that a row is spare.
  auto* pool = row && row->parent() ? row->parent()->Get<QueltPool>() : nullptr;
  return pool && std::any_of(pool->spare_.begin(), pool->spare_.end(), [&](const auto& spare) { return spare == row; });
}

}  // namespace Quelt::UI
