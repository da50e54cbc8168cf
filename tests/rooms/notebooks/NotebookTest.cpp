// Notebooks that several devices write in.
#include <gtest/gtest.h>

#include <set>

#include "base/Random.h"
#include "rooms/notebooks/Notebook.h"

namespace {

// Two digits make the order of the texts the order of the times: "09Z" sorts before "10Z", while
// "9Z" would sort after it.
std::string At(int second) {
  return "2026-03-04T10:00:" + std::string(second < 10 ? "0" : "") + std::to_string(second) + "Z";
}

Notebook Having(std::initializer_list<const char*> clues, int second = 1) {
  Notebook book;
  for (const char* id : clues) book.clues.push_back({.id = id, .at = At(second), .by = "7"});
  return book;
}

TEST(NotebookMerge, TheEarliestFinderCounts) {
  Notebook mine{.clues = {{.id = "a", .at = At(5), .by = "1", .byName = "Ada"}}};
  mine.Merge({.clues = {{.id = "a", .at = At(1), .by = "2", .byName = "Bob"}}});
  EXPECT_EQ(mine.clues[0].at, At(1));
  EXPECT_EQ(mine.clues[0].by, "2");
  EXPECT_EQ(mine.clues[0].byName, "Ada");
}

TEST(NotebookMerge, WhatWasTakenAwayStaysAwayUntilItIsAddedAgain) {
  Notebook mine = Having({"a", "b"});
  mine.pinned = {{.id = "p", .at = At(1)}};
  mine.SetLinked("a", "b", true, At(2));
  mine.SetImportant("a", true, At(2));
  const Notebook old = mine;               // another device
  // Names the clues the other way round, as a link has no direction. The time equals that of the
  // linking, and the removal has to win the tie.
  mine.SetLinked("b", "a", false, At(2));  // within the same second
  mine.SetImportant("a", false, At(2));
  mine.RemovePin("p", At(1));
  mine.RemoveClue("b", At(1));
  mine.Merge(old);
  ASSERT_EQ(mine.clues.size(), 1u);
  EXPECT_TRUE(mine.clues[0].links.empty());
  EXPECT_FALSE(mine.clues[0].important);
  EXPECT_TRUE(mine.pinned.empty());

  Notebook again;
  // A plain At(1) would lose against the removal of b, as the b in `old` just did. TimeToAdd gives
  // a time that gets past it.
  again.clues.push_back({.id = "b", .at = mine.TimeToAdd("clue:b", At(1))});
  mine.Merge(again);
  mine.Merge(old);
  ASSERT_TRUE(mine.Clue("b"));
  // The earlier time in `old` must not come back either: the earliest find counts only among those
  // since the removal.
  EXPECT_EQ(mine.Clue("b")->at, again.clues[0].at);
}

TEST(NotebookMerge, TwoNotesOnOneClueAreJoined) {
  Notebook ada = Having({"a"}), bob = ada;
  const Notebook first = ada.SetNoteOn("a", "It is red.", "n2", At(3)),
                 second = bob.SetNoteOn("a", "It is old.", "n1", At(4));
  ada.Merge(second);
  bob.Merge(first);
  // Notes are joined in the order of their ids, not their times: n1 stands first, though it was
  // written at 4 and n2 at 3.
  EXPECT_EQ(ada.NoteOn("a"), "It is old.\nIt is red.");
  EXPECT_EQ(bob.NoteOn("a"), ada.NoteOn("a"));
  // Ada had both notes before her, so hers replaces them even with a clock that is behind: At(3)
  // against At(4) for n1.
  bob.Merge(ada.SetNoteOn("a", "Old and red.", "n3", At(3)));
  EXPECT_EQ(bob.NoteOn("a"), "Old and red.");
  bob.Merge(ada.SetNoteOn("a", "", "n4", At(3)));
  EXPECT_EQ(bob.NoteOn("a"), "");
}

TEST(NotebookMerge, APhotoKeepsItsFileWhoeverTellsOfItFirst) {
  // One side knows the time and a name, the other just the file. An empty field must not wipe out
  // a filled one, whichever comes first.
  const Notebook taken{.photos = {{.id = "p", .names = {"Desk"}, .at = At(1)}}},
      arrived{.photos = {{.id = "p", .file = "f"}}};
  for (const auto& [first, then] : {std::pair(taken, arrived), {arrived, taken}}) {
    Notebook book = first;
    book.Merge(then);
    EXPECT_EQ(book.photos[0].file, "f");
    EXPECT_EQ(book.photos[0].names.size(), 1u);
  }
}

// Four devices write at random and hear of each other late, in any order and more than once.
TEST(NotebookMerge, AllCopiesBecomeTheSame) {
  Random chance(11);
  for (int round = 0; round < 200; ++round) {
    std::vector<Notebook> copies(4), changes;
    for (int step = 0; step < 30; ++step) {
      Notebook& book = copies[static_cast<size_t>(chance.Below(4))];
      // So few clues and seconds make clashes and equal times likely, and a later step may well
      // carry an earlier time.
      const std::string a(1, static_cast<char>('a' + chance.Below(3))), b(1, static_cast<char>('a' + chance.Below(3)));
      const std::string now = At(chance.Below(20));
      switch (chance.Below(6)) {
        case 0: {
          Notebook found;
          if (!book.Clue(a)) found.clues.push_back({.id = a, .at = book.TimeToAdd("clue:" + a, now), .by = "7"});
          book.Merge(found);
          changes.push_back(found);
          break;
        }
        case 1: changes.push_back(book.RemoveClue(a, now)); break;
        case 2: changes.push_back(book.SetImportant(a, chance.Below(2), now)); break;
        case 3:
          if (a != b) changes.push_back(book.SetLinked(a, b, chance.Below(2), now));
          break;
        case 4: changes.push_back(book.SetNoteOn(a, now, "n" + std::to_string(step), now)); break;
        // Hearing a whole copy isn't recorded, as it brings nothing that isn't in `changes`
        // already.
        default: book.Merge(copies[static_cast<size_t>(chance.Below(4))]);
      }
    }
    std::set<std::string> ends;
    for (Notebook& book : copies) {
      chance.Shuffle(changes);
      // Each copy takes the changes in an order of its own and then a second time: neither order
      // nor repetition may matter.
      for (const Notebook& change : changes) book.Merge(change);
      for (const Notebook& change : changes) book.Merge(change);
      // Links, notes and marks may lie in order of arrival, so they are sorted before the
      // comparison. The clues are not: merging itself has to put them in one order.
      for (NoteClue& clue : book.clues) std::ranges::sort(clue.links);
      std::ranges::sort(book.notes, {}, &NoteText::id);
      std::set<std::string> marks;
      for (const auto& [key, change] : book.changes) marks.insert(key + change);
      book.changes.clear();
      std::string end = Record::Write(book);
      for (const std::string& mark : marks) end += "\n" + mark;
      ends.insert(end);
    }
    // Equal copies fall together in the set, so one entry means that all four agree; otherwise the
    // message shows two that differ.
    ASSERT_EQ(ends.size(), 1u) << *ends.begin() << "\n" << *ends.rbegin();
  }
}

}  // namespace
