/*
 * Checks how Event calls its listeners in order and lets them go, either through Stop or when the
 * object they belong to ends. AnyOf puts a question to several such callbacks and is true when one
 * agrees. The tests change the set of listeners between calls and during them, since both must
 * leave the remaining ones intact.
 */
#include <gmock/gmock.h>

#include <stdexcept>

#include "base/AnyOf.h"
#include "base/Event.h"

namespace {

struct Bell : Object {
  int rung = 0;
  void Ring(int times) { rung += times; }
};

TEST(Event, TellsEachListenerOnceAndForgetsTheEnded) {
  Event<int> event;
  auto bell = Make<Bell>(), other = Make<Bell>();
  event.Listen(bell.Get(), &Bell::Ring);
  // The same object with the same method counts once, so the calls with 2 and 1 add up to 3, not
  // 6.
  event.Listen(bell.Get(), &Bell::Ring);
  // This listener removes itself while the event is going through its list.
  event.Listen(other.Get(), [other = other.Get(), &event](int) { event.Stop(other); });
  event(2);
  event(1);
  EXPECT_EQ(bell->rung, 3);
  // An Action kept outside the event must also fall silent once its object has ended.
  Action<int> later = {bell.Get(), &Bell::Ring};
  // The object is ended but still owned here, so its count can be read afterwards.
  bell->End();
  event(1);
  later(1);
  EXPECT_EQ(bell->rung, 3);
  EXPECT_FALSE(event.Heard());
}

TEST(Event, AListenerThatThrowsHarmsNoOther) {
  Event<int> event;
  auto bell = Make<Bell>();
  event.Listen(Action<int>([](int) { throw std::runtime_error("broken"); }));
  event.Listen(bell.Get(), &Bell::Ring);
  struct Log : Object {
    std::string text;
    void Hear(::Log::Level, std::string_view line) { text += line; }
  };
  auto log = Make<Log>();
  ::Log::heard().Listen(log.Get(), &Log::Hear);
  // The exception must stay inside the event and reach the log, whose own event hands the line to
  // the recorder.
  event(1);
  EXPECT_EQ(bell->rung, 1);
  EXPECT_THAT(log->text, testing::HasSubstr("broken"));
}

TEST(Event, FindsItsListenersAmongManyAndKeepsTheirOrder) {
  Event<int> event;
  std::vector<int> told;
  std::vector<Own<Bell>> bells;
  for (int i = 0; i < 100; ++i) {
    bells.push_back(Make<Bell>());
    event.Listen(bells.back().Get(), &Bell::Ring);
    event.Listen(bells.back().Get(), [&told, i](int) { told.push_back(i); });
  }
  // These repeats must be recognised among 200 listeners, or the bells would ring twice a round.
  for (auto& bell : bells) event.Listen(bell.Get(), &Bell::Ring);
  // Multiples of ten keep both listeners. Of the others, 3 loses both, 4 is destroyed, and 5 loses
  // Ring but keeps its lambda.
  for (size_t i = 0; i < 100; ++i) {
    if (i % 10 == 0) continue;
    if (i % 3 == 0)
      event.Stop(bells[i].Get());
    else if (i % 3 == 1)
      bells[i] = nullptr;
    else
      event.Stop(bells[i].Get(), &Bell::Ring);
  }
  for (int round = 1; round < 3; ++round) {  // before and after it forgot those who left
    told.clear();
    event(1);
    std::vector<int> expected;
    for (int i = 0; i < 100; ++i) {
      if (i % 10 == 0 || i % 3 == 2) expected.push_back(i);
      if (bells[static_cast<size_t>(i)]) {
        EXPECT_EQ(bells[static_cast<size_t>(i)]->rung, i % 10 == 0 ? round : 0) << i;
      }
    }
    EXPECT_EQ(told, expected);
  }
}

TEST(Event, MayEndWhileItIsTold) {
  auto event = std::make_unique<Event<>>();
  int told = 0;
  // The first listener destroys the event that is calling it. The call must then end without
  // touching the freed list, so the second is not told.
  event->Listen(Action<>([&] { event.reset(); }));
  event->Listen(Action<>([&] { ++told; }));
  (*event)();
  EXPECT_EQ(told, 0);
}

TEST(AnyOf, IsTrueWhenOneSaysYesAndForgetsTheEnded) {
  struct Door : Object {
    bool open = false;
    bool IsOpen(int) const { return open; }
  };
  AnyOf<int> open;
  EXPECT_FALSE(open(1));
  auto door = Make<Door>(), other = Make<Door>();
  open.Add(door.Get(), &Door::IsOpen);
  open.Add(other.Get(), &Door::IsOpen);
  open.Add([](int number) { return number == 7; });
  EXPECT_FALSE(open(1));
  EXPECT_TRUE(open(7));
  door->open = true;
  EXPECT_TRUE(open(1));
  // The door was open when it was destroyed, yet its yes no longer counts.
  door = nullptr;
  EXPECT_FALSE(open(1));
}

}  // namespace
