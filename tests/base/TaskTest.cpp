/*
 * Checks the order in which coroutines resume, and how they end by result, failure, cancellation
 * or the end of a run. A TaskSource lets a test decide when a wait ends; completing it runs the
 * waiting code before Complete returns, so results can be compared on the next line.
 */
#include <gtest/gtest.h>

#include "base/Task.h"

namespace {

Task<int> Nested(int depth) {
  if (depth == 0) co_return 0;
  co_return 1 + co_await Nested(depth - 1);
}

// Unlike Nested, all levels are suspended until the innermost wait ends, so 10,000 of them finish
// in one chain.
Task<int> NestedWait(int depth, Task<int> last) {
  if (depth == 0) co_return co_await last;
  co_return 1 + co_await NestedWait(depth - 1, last);
}

Task<> AtOnce() { co_return; }
Task<int> Loop(int times) {
  int count = 0;
  for (; count < times; ++count) co_await AtOnce();
  co_return count;
}

TEST(Task, DeepNestingAndLongLoopsDoNotUseUpTheStack) {
  EXPECT_EQ(Nested(10'000).Result(), 10'000);
  EXPECT_EQ(Loop(10'000'000).Result(), 10'000'000);
  TaskSource<int> last;
  Task<int> all = NestedWait(10'000, last.task());
  EXPECT_FALSE(all.Done());
  last.Complete(5);
  EXPECT_EQ(all.Result(), 10'005);
}

struct Diary : Object {
  std::string text;
  TaskSource<> first, second;
  Task<> Write(char mark, Task<> after) {
    co_await after;
    text += mark;
  }
  Task<> Chain() {
    co_await first.task();
    text += "a";
    second.Complete();  // resumes its waiter before it returns
    text += "c";
  }
};

// Completing first resumes the chain, which adds a; completing second inside it adds b before c.
// The end of the chain lets d follow, and only then comes e, the later waiter on first.
TEST(Task, CompletingResumesAtOnceAndInOrder) {
  auto diary = Make<Diary>();
  Task<> b = diary->Write('b', diary->second.task());
  Task<> chain = diary->Chain();
  Task<> d = diary->Write('d', chain);
  Task<> e = diary->Write('e', diary->first.task());
  diary->first.Complete();
  EXPECT_EQ(diary->text, "abcde");
  EXPECT_FALSE(diary->first.Complete());
}

Task<std::string> Guarded(Task<> inner, Cancel cancel) {
  try {
    co_await inner.Until(cancel);
    co_return "ended";
  } catch (const Cancelled&) {
    co_return "cancelled";
  }
}

TEST(Task, CancellingEndsTheWaitAloneAndAtOnce) {
  TaskSource<> inner;
  CancelSource outer;
  CancelSource linked(CancelSource().token(), outer.token());
  Task<std::string> waiting = Guarded(inner.task(), linked.token()), other = Guarded(inner.task(), {});
  outer.Request();
  EXPECT_EQ(waiting.Result(), "cancelled");
  EXPECT_FALSE(other.Done());
  inner.Complete();
  EXPECT_EQ(other.Result(), "ended");
  // A task that has already ended gives its result even though cancelling was requested before the
  // wait.
  EXPECT_EQ(Guarded(AtOnce(), outer.token()).Result(), "ended");
  EXPECT_EQ(Guarded(TaskSource<>().task(), outer.token()).Result(), "cancelled");
}

TEST(Task, KeepsItsObjectInMemoryButLetsItEnd) {
  auto diary = Make<Diary>();
  TaskSource<> signal;
  Ref<Diary> seen = diary;
  Task<> writing = diary->Write('x', signal.task());
  diary->End();
  diary = nullptr;
  // The reference is empty once the object has ended, yet the suspended Write still adds to text
  // afterwards, so the memory must last until it is done.
  EXPECT_FALSE(seen);
  signal.Complete();
  EXPECT_TRUE(writing.Done());
}

TEST(Task, FirstAndAll) {
  TaskSource<> a, b;
  Task<size_t> first = FirstOf({a.task(), b.task()});
  Task<> all = AllOf({a.task(), b.task()});
  b.Fail(std::make_exception_ptr(std::runtime_error("b")));
  // A failure also counts as coming first, while AllOf waits for the rest before it throws.
  EXPECT_EQ(first.Result(), 1u);
  EXPECT_FALSE(all.Done());
  a.Complete();
  EXPECT_THROW(all.Result(), std::runtime_error);
}

TEST(Task, TheEndOfARunEndsWhatStillWaits) {
  auto diary = Make<Diary>();
  Task<std::string> waiting = Guarded(TaskSource<>().task(), {});
  diary->Write('x', TaskSource<>().task()).Forget();
  RunningTask::EndAll();
  EXPECT_EQ(waiting.Result(), "cancelled");
  // The wait ends by an exception, so the line after it in Write never runs.
  EXPECT_EQ(diary->text, "");
}

}  // namespace
