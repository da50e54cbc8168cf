#include "app/people/arriving/Strollers.h"

#include "app/network/Multiplayer.h"
#include "engine/scene/Clock.h"

namespace {
constexpr std::array Names{"Leo",  "Nora", "Maya",  "Samuel", "Inès",  "Tom", "Aiko",  "Emil", "Zoë",   "Noah",
                           "Lina", "Omar", "Clara", "Hugo",   "Amina", "Jan", "Sofia", "Kofi", "Elena", "Milo"};
}  // namespace

void Strollers::OnStart() {
  if (walks.at.empty()) OpenRing();
  for (int i = 0; i < count; ++i) {
    size_t name = static_cast<size_t>(i) % Names.size();
    int round = i / static_cast<int>(Names.size());
    auto person = Make<Stroller>(Names[name] + (round ? " " + std::to_string(round + 1) : ""), i + 1);
    person->Begin(walks, static_cast<size_t>(i) * 7);
    person->Follow(Multiplayer::Client());
    people_->push_back(person);
  }
}

void Strollers::OpenRing() {
  constexpr size_t Points = 24;
  for (size_t i = 0; i < Points; ++i) {
    float angle = 2 * Pi * static_cast<float>(i) / Points, away = i % 2 ? 4.0f : 6.5f;
    walks.at.push_back({std::sin(angle) * away, 0, std::cos(angle) * away});
    walks.ways.emplace_back(i, (i + 1) % Points);
    walks.ways.emplace_back(i, (i + 2) % Points);
  }
}

void Strollers::OnFrame() {
  for (const Own<Stroller>& person : *people_) {
    person->Stroll(walks, *people_, Clock::Delta());
    person->Pump();
  }
}
