#pragma once
#include <map>

#include "base/data/Record.h"

// The finds and notes of a person or a team in a space. Programs and the service keep copies, and tell each other what
// changed: small notebooks with nothing else in them. Merging gives the same result in any order, however often.
//
// Times are texts like "2025-03-04T09:05:00Z", so that they compare as texts.

struct NoteClue {
  std::string id;
  std::string at, by, byName;  // when it was found first, by which account
  bool important = false;
  std::string title, text;  // in the finder's language
  std::string category;
  std::string source;              // where it was found, in words
  std::string picture;             // a link, or empty
  std::vector<std::string> links;  // other clues that the reader has connected with it
  FIELDS(id, at, by, byName, important, title, text, Named("cat", category), Named("src", source),
         Named("pic", picture), links)
};

// Something that was kept: a page of a document, an info card, a line of a dialogue, what the scanner said.
struct NotePin {
  static constexpr const char *Doc = "doc", *Info = "info", *Line = "line", *Scan = "scan";
  std::string id, kind, reference;
  int page = 0;
  std::string title, text, picture, at;
  FIELDS(id, kind, Named("ref", reference), page, title, text, Named("pic", picture), at)
};

struct NoteText {
  std::string id;
  std::string clue;  // which it is about; empty: a note of its own
  std::string text;  // empty: it was deleted
  std::string at;    // of its last change
  FIELDS(id, clue, text, at)
};

struct NotePhoto {
  std::string id;
  std::string file;                          // as the service keeps it; empty until the picture has arrived there
  std::vector<std::string> subjects, names;  // what it shows
  std::string at, by;
  std::string session;  // in which it was taken
  FIELDS(id, file, subjects, names, at, by, session)
};

struct Notebook {
  std::vector<NoteClue> clues;  // the first found comes first
  std::vector<NotePin> pinned;
  std::vector<NoteText> notes;
  std::vector<NotePhoto> photos;
  // The last removals and switches, with their times: "clue:knife", "pin:doc:7#2", "link:a|b", "important:a". The time
  // ends with "-" for off and "+" for on, so that the greater text is the later change.
  std::map<std::string, std::string> changes;
  FIELDS(clues, pinned, notes, photos, changes)

  size_t Size() const;  // how many entries it has
  bool IsEmpty() const { return clues.empty() && pinned.empty() && notes.empty() && photos.empty() && changes.empty(); }
  const NoteClue* Clue(std::string_view id) const [[clang::lifetimebound]];
  NoteClue* Clue(std::string_view id);
  std::string NoteOn(std::string_view clue) const;  // the notes of all who wrote about it

  // Each changes this notebook at that time and answers the change alone, for the other copies.
  // Also one that another copy has.
  Notebook RemoveClue(const std::string& id, const std::string& now);
  Notebook RemovePin(const std::string& id, const std::string& now);
  Notebook SetImportant(const std::string& id, bool on, const std::string& now);
  Notebook SetLinked(const std::string& a, const std::string& b, bool on, const std::string& now);
  Notebook SetNoteOn(const std::string& clue, const std::string& text, const std::string& newId,
                     const std::string& now);
  Notebook Write(NoteText note, const std::string& text, const std::string& now);
  // A time at which it can be added again: later than when it was taken away.
  std::string TimeToAdd(const std::string& key, const std::string& now) const;

  void Merge(const Notebook& other);

 private:
  Notebook Switch(const std::string& key, bool on, const std::string& now);
  bool IsGone(const std::string& key, const std::string& at) const;
  void ApplyChanges();
};
