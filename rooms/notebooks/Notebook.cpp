/*
 * Edits notebooks and merges their copies. An edit builds a small notebook that holds just the
 * change, merges it into this one and returns it, so own edits and those from elsewhere take the
 * same path. Removals and switches live on as timed marks in `changes`, which Merge takes over
 * first: they decide which clues and pins drop out, and ApplyChanges then sets flags and links by
 * them. A mark outlives its entry, so an old copy can't bring back what was removed.
 */
#include "rooms/notebooks/Notebook.h"

#include <algorithm>
#include <unordered_map>

#include "base/words/Dates.h"

namespace {

constexpr const char *ClueKey = "clue:", *PinKey = "pin:", *LinkKey = "link:", *ImportantKey = "important:";

template <class T>
T* Find(std::vector<T>& list, std::string_view id) {
  const auto found = std::ranges::find(list, id, &T::id);
  return found == list.end() ? nullptr : &*found;
}

// A list whose entries are found at once, however many there are.
template <class T>
class ById {
 public:
  // Of entries with the same id the first is found. Places are kept rather than pointers, as Add
  // may move the whole list.
  explicit ById(std::vector<T>& list) : list_(list) {
    for (size_t i = 0; i < list.size(); ++i) places_.emplace(list[i].id, i);
  }
  T* Find(const std::string& id) {
    const auto found = places_.find(id);
    return found == places_.end() ? nullptr : &list_[found->second];
  }
  void Add(const T& entry) {
    places_.emplace(entry.id, list_.size());
    list_.push_back(entry);
  }

 private:
  std::vector<T>& list_;
  std::unordered_map<std::string, size_t> places_;
};

// Sorted, so that a link has one key from either end: "b" and "a" give "a|b".
std::string PairOf(const std::string& a, const std::string& b) { return std::min(a, b) + "|" + std::max(a, b); }

void SetIn(std::vector<std::string>& list, const std::string& id, bool on) {
  const bool there = std::ranges::find(list, id) != list.end();
  if (on && !there) list.push_back(id);
  if (!on) std::erase(list, id);
}

// Clocks differ, and much happens within a second: a later change needs a later time all the same.
std::string Later(const std::string& now, const std::string& than) {
  // The same second is too early as well: 09:05:00Z after 09:05:00Z becomes 09:05:01Z. If `than`
  // can't be read, `now` has to do.
  if (now > than) return now;
  const std::optional<Moment> moment = Dates::Parse(than);
  return moment ? Dates::Utc(*moment + std::chrono::seconds(1)) : now;
}

std::string_view TimeOf(std::string_view change) { return change.substr(0, change.empty() ? 0 : change.size() - 1); }

// The earlier find wins. Flags and links only add up here; where a mark exists, ApplyChanges has
// the last word.
void MergeClue(NoteClue& clue, const NoteClue& other) {
  if (!other.at.empty() && other.at < clue.at) {
    clue.at = other.at;
    clue.by = other.by;
  }
  clue.important |= other.important;
  for (const std::string& link : other.links) SetIn(clue.links, link, true);
}

void MergePhoto(NotePhoto& photo, const NotePhoto& other) {
  // Saved first, because taking over the other entry would overwrite a file that is known here.
  const std::string file = photo.file.empty() ? other.file : photo.file;
  if (photo.at.empty()) photo = other;  // only its file was known yet
  photo.file = file;
}

}  // namespace

const NoteClue* Notebook::Clue(std::string_view id) const { return const_cast<Notebook*>(this)->Clue(id); }
NoteClue* Notebook::Clue(std::string_view id) { return Find(clues, id); }

std::string Notebook::NoteOn(std::string_view clue) const {
  std::vector<const NoteText*> about;
  for (const NoteText& note : notes) {
    if (!clue.empty() && note.clue == clue && !note.text.empty()) about.push_back(&note);
  }
  std::ranges::sort(about, {}, &NoteText::id);
  std::string all;
  for (const NoteText* note : about) all += (all.empty() ? "" : "\n") + note->text;
  return all;
}

size_t Notebook::Size() const {
  size_t size = clues.size() + pinned.size() + notes.size() + photos.size() + changes.size();
  for (const NoteClue& clue : clues) size += clue.links.size();
  return size;
}

// ---- changes

std::string Notebook::TimeToAdd(const std::string& key, const std::string& now) const {
  const auto change = changes.find(key);
  return change == changes.end() ? now : Later(now, std::string(TimeOf(change->second)));
}

// The new mark has to be the greater text, or Merge would ignore it. "-" sorts after "+", so
// switching on in the second of a removal needs the later time.
Notebook Notebook::Switch(const std::string& key, bool on, const std::string& now) {
  Notebook change;
  change.changes[key] = TimeToAdd(key, now) + (on ? "+" : "-");
  Merge(change);
  return change;
}

// The clue's time may be ahead of this clock, and the mark has to reach it to cover it. An unknown
// clue is marked too.
Notebook Notebook::RemoveClue(const std::string& id, const std::string& now) {
  const NoteClue* clue = Clue(id);
  return Switch(ClueKey + id, false, clue ? std::max(now, clue->at) : now);
}

Notebook Notebook::RemovePin(const std::string& id, const std::string& now) {
  const NotePin* pin = Find(pinned, id);
  return pin ? Switch(PinKey + id, false, std::max(now, pin->at)) : Notebook();
}

Notebook Notebook::SetImportant(const std::string& id, bool on, const std::string& now) {
  return Switch(ImportantKey + id, on, now);
}

Notebook Notebook::SetLinked(const std::string& a, const std::string& b, bool on, const std::string& now) {
  return Switch(LinkKey + PairOf(a, b), on, now);
}

// Several people may have written about it. Whoever edits that edits all of it: it becomes one note.
Notebook Notebook::SetNoteOn(const std::string& clue, const std::string& text, const std::string& newId,
                             const std::string& now) {
  Notebook change;
  // Deleted notes are taken along only if there is text, and may be revived: with n1 empty and n2
  // "old", the text "new" goes to n1 and n2 is emptied.
  for (const NoteText& note : notes) {
    if (note.clue == clue && (!note.text.empty() || !text.empty())) change.notes.push_back(note);
  }
  std::ranges::sort(change.notes, {}, &NoteText::id);
  if (change.notes.empty() && !text.empty()) change.notes.push_back({.id = newId, .clue = clue});
  // Each needs a time later than its own, or Merge could keep the old text.
  for (NoteText& note : change.notes) {
    note.text = &note == &change.notes.front() ? text : "";
    note.at = Later(now, note.at);
  }
  Merge(change);
  return change;
}

// An empty text stays as an entry, so that the deletion reaches the other copies.
Notebook Notebook::Write(NoteText note, const std::string& text, const std::string& now) {
  note.text = text;
  note.at = Later(now, note.at);
  Notebook change;
  change.notes.push_back(std::move(note));
  Merge(change);
  return change;
}

// ---- merging

void Notebook::Merge(const Notebook& other) {
  for (const auto& [key, change] : other.changes) {
    std::string& mine = changes[key];
    mine = std::max(mine, change);
  }
  // Only later removals count, so that a clue that was found again keeps its new time.
  std::erase_if(clues, [&](const NoteClue& clue) { return IsGone(ClueKey + clue.id, clue.at); });
  std::erase_if(pinned, [&](const NotePin& pin) { return IsGone(PinKey + pin.id, pin.at); });
  // The index holds places in the list, so the removals above have to come first.
  for (ById mineById(clues); const NoteClue& clue : other.clues) {
    if (IsGone(ClueKey + clue.id, clue.at)) continue;
    if (NoteClue* mine = mineById.Find(clue.id))
      MergeClue(*mine, clue);
    else
      mineById.Add(clue);
  }
  for (ById mineById(pinned); const NotePin& pin : other.pinned) {
    if (!mineById.Find(pin.id) && !IsGone(PinKey + pin.id, pin.at)) mineById.Add(pin);
  }
  // At equal times the greater text wins, so that the copies settle on the same note.
  for (ById mineById(notes); const NoteText& note : other.notes) {
    NoteText* mine = mineById.Find(note.id);
    if (!mine)
      mineById.Add(note);
    else if (std::tie(note.at, note.text) > std::tie(mine->at, mine->text))
      *mine = note;
  }
  for (ById mineById(photos); const NotePhoto& photo : other.photos) {
    if (NotePhoto* mine = mineById.Find(photo.id))
      MergePhoto(*mine, photo);
    else
      mineById.Add(photo);
  }
  ApplyChanges();
  std::ranges::stable_sort(
      clues, [](const NoteClue& a, const NoteClue& b) { return std::tie(a.at, a.id) < std::tie(b.at, b.id); });
}

// The same second counts as gone: a mark "09:05:00Z-" covers a find at 09:05:00Z, but not one at
// 09:05:01Z.
bool Notebook::IsGone(const std::string& key, const std::string& at) const {
  const auto change = changes.find(key);
  return change != changes.end() && change->second.ends_with('-') && at <= TimeOf(change->second);
}

void Notebook::ApplyChanges() {
  ById known(clues);
  // What the marks say of each clue's links, by the other end. The pointers hold because the list
  // of clues doesn't grow here.
  std::map<NoteClue*, std::map<std::string, bool>> links;
  for (const auto& [key, change] : changes) {
    const std::string what = key.substr(key.find(':') + 1), at(TimeOf(change));
    bool on = change.ends_with('+');
    if (key.starts_with(ImportantKey)) {
      if (NoteClue* clue = known.Find(what)) clue->important = on;
    } else if (key.starts_with(LinkKey)) {
      const std::string a = what.substr(0, what.find('|')), b = what.substr(what.find('|') + 1);
      // A link made no later than the removal of either end is off, so a clue that is found again
      // comes back without it.
      on = on && !IsGone(ClueKey + a, at) && !IsGone(ClueKey + b, at);
      if (NoteClue* clue = known.Find(a)) links[clue][b] = on;
      if (NoteClue* clue = known.Find(b)) links[clue][a] = on;
    }
  }
  // Links without a mark stay. Those that are there already leave `wanted`, so the loop below adds
  // just the new ones.
  for (auto& [clue, wanted] : links) {
    std::erase_if(clue->links, [&](const std::string& link) {
      const auto change = wanted.find(link);
      if (change == wanted.end()) return false;
      const bool goes = !change->second;
      wanted.erase(change);
      return goes;
    });
    for (const auto& [link, on] : wanted) {
      if (on) clue->links.push_back(link);
    }
  }
}
