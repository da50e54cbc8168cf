/*
 * Fills a node with pulsing placeholder cards while its real items are awaited; two small
 * components beside it turn a node and swap an image for a placeholder. Show builds the cards
 * through Measure, AddCard and AddBlock, which fill items_ and blocks_. OnLateFrame then advances
 * shown_, and Paint derives both the colours and the fade from that one clock. An empty items_
 * means that nothing is showing, so Clear resets the three fields together.
 */
#include "app/interface/kit/QueltSkeleton.h"

#include <algorithm>
#include <cmath>

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

// While cards stand, another call changes nothing: asking for three rows after six cards leaves
// the six cards. To get another count or shape, call Hide first.
void QueltSkeleton::Show(Node* content, int count, Shape shape) {
  if (!content || count < 1) return;
  QueltSkeleton& skeleton = content->Need<QueltSkeleton>();
  if (skeleton.items_->empty()) skeleton.Build(count, shape);
}

void QueltSkeleton::Hide(Node* content) {
  if (auto* skeleton = content ? content->Get<QueltSkeleton>() : nullptr) skeleton->Clear();
}

bool QueltSkeleton::Showing(const Node* content) {
  auto* skeleton = content ? content->Get<QueltSkeleton>() : nullptr;
  return skeleton && !skeleton->items_->empty();
}

// As the real items will be: like the cells of the grid, or the first item that is there.
Vector2 QueltSkeleton::Measure(Shape shape) const {
  if (auto* grid = node().Get<GridLayout>()) return grid->cell();
  // Passes over the skeleton's own cards and over boxes no higher than 8, such as one that has not
  // been given a height yet.
  for (Node* child : node().children()) {
    Box* box = child->Get<Box>();
    if (box && !child->Get<Placeholder>() && box->height() > 8) return box->size();
  }
  // A width of -1 makes AddCard let the card stretch instead of fixing its width.
  return shape == Shape::Rail ? Vector2{260, 190} : Vector2{-1, 76};
}

void QueltSkeleton::Build(int count, Shape shape) {
  Clear();
  Vector2 size = Measure(shape);
  bool grid = node().Get<GridLayout>();
  for (int i = 0; i < count; ++i) AddCard(i, size, shape, grid);
  // Colours the blocks at once, before the first late frame comes.
  Paint();
}

void QueltSkeleton::AddCard(int index, Vector2 size, Shape shape, bool grid) {
  QueltTheme* theme = QueltThemes::Current();
  float radius = theme ? theme->metrics.radiusMedium : 10;
  Node& card = QueltUIFactory::Rect(node(), std::string(Marker));
  card.Add<Placeholder>();
  Image& image = card.Add<Image>([](Image& made) { made.pointerTarget = false; });
  image.SetSprite(QueltSprites::Rounded(Numbers::RoundToInt(radius))).SetMode(Image::Mode::Sliced);
  image.SetColor(theme ? theme->palette.surface : Color{0.5f, 0.5f, 0.5f, 1});
  // The card starts unseen and lets the pointer through; Paint raises the alpha.
  card.Add<Group>([](Group& group) {
    group.SetBlocksHits(false);
    group.SetInteractable(false);
    group.SetAlpha(0);
  });
  // In a grid the cells set the size. Elsewhere 260 becomes a fixed width, while -1 becomes a
  // flexible width of 1.
  if (!grid) QueltUIFactory::Size(card, size.x > 0 ? size.x : -1, size.y, size.x > 0 ? -1 : 1);
  items_->push_back(card);

  float h = size.y;
  if (shape == Shape::Row) {
    // With a height of 76 the square is 56 wide and ends at 70, so the two bars begin at 84.
    float side = std::max(h - 20, 28.0f);
    AddBlock(card, index, 0, radius * 0.8f, {{0, 0.5f}, {0, 0.5f}, {0, 0.5f}, {14, 0}, {side, side}});
    AddBlock(card, index, 1, 3, {{0, 0.68f}, {0, 0.68f}, {0, 0.5f}, {side + 28, 0}, {176, 13}});
    AddBlock(card, index, 2, 3, {{0, 0.3f}, {0, 0.3f}, {0, 0.5f}, {side + 28, 0}, {108.8f, 11}});
    return;
  }
  // A rail card of 260 by 190 gets a picture 121.6 high and a line of 236, so its bars are about
  // 184 and 109 wide.
  float picture = std::max(h * (shape == Shape::Card ? 0.6f : 0.64f), 40.0f), line = size.x > 0 ? size.x - 24 : 200;
  AddBlock(card, index, 0, radius * 0.8f, {{0, 1}, {1, 1}, {0.5f, 1}, {0, -10}, {-20, picture}});
  AddBlock(card, index, 1, 3, {{0, 1}, {0, 1}, {0, 1}, {12, -(picture + 20)}, {std::max(0.78f * line, 40.0f), 13}});
  AddBlock(card, index, 2, 3, {{0, 1}, {0, 1}, {0, 1}, {12, -(picture + 42)}, {std::max(0.46f * line, 40.0f), 11}});
}

void QueltSkeleton::AddBlock(Node& card, int index, int order, float radius, const Box::Shape& place) {
  Box& box = QueltUIFactory::Rect(card, "Block");
  box.SetShape(place);
  Image& image = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  image.SetSprite(QueltSprites::Rounded(Numbers::RoundToInt(std::max(radius, 2.0f)))).SetMode(Image::Mode::Sliced);
  // The phase delays the light: block 1 of card 2 lags by 0.22 + 0.06 = 0.28.
  blocks_->push_back({image, static_cast<float>(index) * 0.11f + static_cast<float>(order) * 0.06f});
}

void QueltSkeleton::OnLateFrame() {
  if (items_->empty()) return;
  *shown_ += Clock::RealDelta();
  Paint();
}

// A light that runs over the blocks of a card, and from card to card.
void QueltSkeleton::Paint() {
  QueltTheme* theme = QueltThemes::Current();
  if (!theme) return;
  constexpr float Round = 1.45f;
  for (const Block& block : *blocks_) {
    // At 1 second a phase of 0.28 gives t = 0.57, wave = 0.79 and light = 0.75. Early on the
    // difference is negative and fmod keeps the sign, so -0.28 is lifted to 1.17.
    float t = std::fmod(*shown_ * 0.85f - block.phase, Round);
    if (t < 0) t += Round;
    float wave = Clamp01(1 - std::abs(2 * t / Round - 1)), light = Clamp01(0.85f * wave * wave * (3 - 2 * wave));
    if (block.image)
      block.image->SetColor(Lerp(theme->palette.surfaceRaised, theme->palette.borderStrong, 0.62f * light));
  }
  // Unseen for the first 0.1 seconds and full at 0.35, so a short wait shows no cards.
  float alpha = Clamp01((*shown_ - 0.1f) * 4);
  for (const auto& card : *items_) {
    if (card) card->Get<Group>()->SetAlpha(alpha);
  }
}

void QueltSkeleton::Clear() {
  for (const auto& card : *items_) {
    if (!card) continue;
    // Switched off first, so that the card is out of sight whether or not Destroy takes effect at
    // once.
    card->SetActive(false);
    Destroy(*card);
  }
  items_->clear();
  blocks_->clear();
  *shown_ = 0;
}

void QueltSpinner::OnEnable() {
  if (QueltMotion::Reduced()) return;
  node().SetLocalRotation({});
  *spin_ = Tween::Change(*this, 0, -360, duration,
                         [this](float degrees) { node().SetLocalRotation(Quaternion::Euler({0, 0, degrees})); })
               .SetEase(Ease::Linear)
               .SetLaps(0, false)
               .InRealTime();
}

void QueltSpinner::OnDisable() {
  // There may be no tween to stop, as when OnEnable returned early for reduced motion.
  if (*spin_) (*spin_)->Stop();
}

void QueltShowWhenSprited::OnLateFrame() {
  Image* image = node().Get<Image>();
  if (!image) return;
  // Listens before the sprite is read, so a picture that comes later still reaches Wake.
  image->pictured.Listen(this, &QueltShowWhenSprited::Wake);
  Rest();
  bool pictured = bool(image->sprite());
  // Switches the image alone, not its node, which also carries this component.
  image->SetEnabled(pictured);
  if (placeholder) placeholder->SetActive(!pictured);
}

}  // namespace Quelt::UI
