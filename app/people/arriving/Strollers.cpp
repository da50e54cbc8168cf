/*
 * Fills a room with simulated people, each with a room client of its own, who walk the same
 * network of paths. OnStart makes the paths if there are none and then the people; from then on
 * OnFrame moves them, and one shared countdown lets a single one of them write at a time.
 */
#include "app/people/arriving/Strollers.h"

#include "app/network/Multiplayer.h"
#include "app/network/hub/HubRoom.h"
#include "engine/scene/Clock.h"

namespace {
constexpr std::array Names{"Leo",  "Nora", "Maya",  "Samuel", "Inès",  "Tom", "Aiko",  "Emil", "Zoë",   "Noah",
                           "Lina", "Omar", "Clara", "Hugo",   "Amina", "Jan", "Sofia", "Kofi", "Elena", "Milo"};
constexpr std::array Sentences{"Hello everybody!",    "Has anybody seen the globe?",
                               "مرحبا! كيف حالكم؟",   "Look at the light in the garden 🌿",
                               "On commence quand ?", "I am over here, beside the window.",
                               "👍 شكرا جزيلا"};
constexpr float FirstWords = 6, Pause = 14;  // seconds
}  // namespace

void Strollers::OnStart() {
  silence_ = FirstWords;
  if (walks.at.empty()) OpenRing();
  for (int i = 0; i < count; ++i) {
    size_t name = static_cast<size_t>(i) % Names.size();
    // The names start over with a number behind them: person 20 becomes "Leo 2".
    int round = i / static_cast<int>(Names.size());
    auto person = Make<Stroller>(Names[name] + (round ? " " + std::to_string(round + 1) : ""), i + 1);
    if (WithHeadsets) person->hands.emplace();
    person->Begin(walks, static_cast<size_t>(i) * 7);
    RoomClient& client = person->client();
    client.SetProperties(client.me(), {{Quelt::Creator::HubRoom::ExtraKey, true}});
    person->Follow(Multiplayer::Client());
    people_->push_back(person);
  }
}

void Strollers::OpenRing() {
  constexpr size_t Points = 24;
  for (size_t i = 0; i < Points; ++i) {
    // Even points lie on the outer circle and odd ones on the inner. A step of one crosses between
    // them, a step of two stays on its circle, and the remainder closes both after point 23.
    float angle = 2 * Pi * static_cast<float>(i) / Points, away = i % 2 ? 4.0f : 6.5f;
    walks.at.push_back({std::sin(angle) * away, 0, std::cos(angle) * away});
    walks.ways.emplace_back(i, (i + 1) % Points);
    walks.ways.emplace_back(i, (i + 2) % Points);
  }
}

void Strollers::OnFrame() {
  constexpr double Tries = 3;  // seconds between them
  const bool tries = Clock::RealTime() >= *nextReturn_;
  if (tries) nextReturn_ = Clock::RealTime() + Tries;
  for (const Own<Stroller>& person : *people_) {
    // Their places were given up while this program stood still, or the line was down.
    if (tries && person->client().state() == RoomClient::State::Idle) person->Follow(Multiplayer::Client());
    person->Stroll(walks, *people_, Clock::Delta());
    person->Pump();
  }
  Chat();
}

void Strollers::Chat() {
  silence_ = *silence_ - Clock::Delta();
  // The check for nobody also keeps the remainder below from dividing by zero.
  if (*silence_ > 0 || people_->empty()) return;
  silence_ = Pause;
  // With 10 people the speakers are 0, 3, 6, 9, 2 and so on, while the sentences go by in order
  // and start over after 7.
  const size_t next = *said_;
  said_ = next + 1;
  (*people_)[next * 3 % people_->size()]->Say(Sentences[next % Sentences.size()]);
}
