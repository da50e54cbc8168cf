/*
 * Shows loading tips in turn and puts loading messages into the chosen language. QueltLoadingTips
 * gathers its tips in OnEnable and lets the routine Cycle fade them in and out; a change of
 * language calls Redraw for the one on show. QueltLoadingWords looks at its label again after a
 * rewriting and replaces known English openings by their translation, with said_ telling its own
 * text from a new one.
 */
#include "app/interface/cover/QueltLoadingTips.h"

#include <array>

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltMotion.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

void QueltLoadingTips::OnEnable() {
  QueltLoc::Changed().Listen(this, &QueltLoadingTips::Redraw);
  if (!label) label = node().Get<Label>();
  if (!label) return SetEnabled(false);
  order_ = overrideTips;
  next_ = 0;
  fromKeys_ = overrideTips.empty();
  // Keys must be numbered without gaps: with 1, 2 and 4 there, two tips are found.
  for (int number = 1; fromKeys_; ++number) {
    std::string key = std::string(KeyPrefix) + std::to_string(number);
    if (!QueltLoc::Exists(key)) break;
    order_.push_back(key);
  }
  Random::Shared().Shuffle(order_);
  if (!order_.empty()) {
    Run(Cycle());
    return;
  }
  label->SetText("");
  SetEnabled(false);
}

void QueltLoadingTips::OnDisable() { QueltLoc::Changed().Stop(this, &QueltLoadingTips::Redraw); }

Routine QueltLoadingTips::Cycle() {
  const bool changes = order_.size() > 1 && !QueltMotion::Reduced();
  const float goes = changes ? QueltMotion::Normal() : 0;
  while (true) {
    showing_ = order_[next_];
    Redraw();
    QueltMotion::FadeIn(Around(), QueltMotion::Slow());
    // Each tip is shown once before the order is shuffled again.
    if (++next_ == order_.size()) {
      next_ = 0;
      Random::Shared().Shuffle(order_);
    }
    // The fade counts towards the time of the tip: 6 s with a fade of 0.5 s waits 5.5 s here and
    // 0.5 s below.
    co_await RealSeconds(std::max(seconds, 1.0f) - goes);
    if (!changes) continue;
    QueltMotion::FadeOut(Around(), false, goes);
    co_await RealSeconds(goes);
  }
}

Group* QueltLoadingTips::Around() const { return label ? label->node().Above<Group>() : nullptr; }

void QueltLoadingTips::Redraw() {
  // showing_ is empty until Cycle has chosen a tip.
  if (!label || showing_.empty()) return;
  label->SetText(QueltLoc::Get(formatKey, {fromKeys_ ? QueltLoc::Get(showing_) : showing_}));
}

// ---- words

namespace {
constexpr std::array<std::pair<std::string_view, std::string_view>, 12> Phrases{{
    {"Program Loading", "loading.checking"},
    {"Checking version", "loading.checking"},
    {"Looking for files", "loading.looking"},
    {"Downloading files", "loading.downloading"},
    {"Downloading animations", "loading.animations"},
    {"Loading animations", "loading.animations"},
    {"Loading events", "loading.events"},
    {"Spawning models", "loading.spawning"},
    {"Warming up models", "loading.warming"},
    {"Preparing the scene", "loading.preparing"},
    {"Switching Scene", "boot.switching"},
    {"Finishing", "loading.finishing"},
}};
constexpr std::string_view Ellipsis = "…";
}  // namespace

std::string QueltLoadingWords::Translate(std::string_view text) {
  auto begins = [&](const auto& phrase) {
    return Text::EqualIgnoringCase(text.substr(0, phrase.first.size()), phrase.first);
  };
  auto phrase = std::find_if(Phrases.begin(), Phrases.end(), begins);
  if (phrase == Phrases.end()) return std::string(text);
  std::string words = QueltLoc::Get(phrase->second);
  // A translation may itself begin with the phrase; without this its end would be added a second
  // time.
  if (words.size() > phrase->first.size() && text.starts_with(words)) return std::string(text);  // says it already
  std::string rest = Text::Trim(text.substr(phrase->first.size()));
  if (rest.starts_with("...") || rest.starts_with(Ellipsis)) {
    size_t dots = 0;
    while (rest.substr(dots).starts_with('.') || rest.substr(dots).starts_with(Ellipsis)) {
      dots += rest[dots] == '.' ? 1 : Ellipsis.size();
    }
    rest = Text::Trim(rest.substr(dots));
  }
  // With the dots gone, a remark such as (please wait) is dropped, while (3/5) has digits and
  // stays behind the words.
  bool aside = rest.starts_with('(') && rest.ends_with(')') && rest.find_first_of("0123456789") == rest.npos;
  return aside || rest.empty() ? words : words + " " + rest;
}

void QueltLoadingWords::OnEnable() {
  label_ = node().Get<Label>();
  Forget();
  QueltLoc::Changed().Listen(this, &QueltLoadingWords::Forget);
}

void QueltLoadingWords::OnDisable() { QueltLoc::Changed().Stop(this, &QueltLoadingWords::Forget); }

void QueltLoadingWords::OnLateFrame() {
  if (!label_) return;
  label_->rewritten.Listen(this, &QueltLoadingWords::Wake);
  Rest();
  // SetText below may wake this again; the text then equals said_ and the round ends here.
  if (label_->text() == said_) return;
  said_ = Translate(label_->text());
  label_->SetText(said_);
}

}  // namespace Quelt::UI
