// A notebook as pages to take home.
#include "app/activity/clues/QueltClues.h"
#include "app/activity/kit/KitHost.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitPhotos.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/pdf/KitPdf.h"
#include "app/interface/kit/QueltDates.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr float PhotoWidth = 300;

void Section(KitPdf& pdf, const char* key) {
  pdf.Rule();
  pdf.Text(QueltLoc::Get(key), 13, KitPdf::Bold);
}

// Two passes: first the clues in the book, in its own order, each with details, text and note;
// then the bare titles of those in all whose ids the book lacks.
void WriteClues(KitPdf& pdf, const Notebook& book, const std::vector<SceneClue>& all) {
  const KitSettings* kit = KitSettings::Now();
  Section(pdf, "kit.host.clues");
  for (const NoteClue& clue : book.clues) {
    // Stays null without settings or for a category they don't know; its name is then an empty
    // part, which Joined leaves out.
    const ClueCategory* category = kit ? kit->Category(clue.category) : nullptr;
    pdf.Gap(4);
    pdf.Text(clue.title, 11, KitPdf::Bold);
    pdf.Text(KitParts::Joined({clue.important ? QueltLoc::Get("kit.detail.important") : "",
                               category ? category->name.Get() : "", clue.source, QueltKit::Clock(clue.at)}),
             8.5f, false, 0.45f);
    pdf.Text(clue.text, 10);
    if (const std::string note = book.NoteOn(clue.id); !note.empty())
      pdf.Text(QueltLoc::Get("kit.host.noteOn", {note}), 9.5f, false, 0.3f, 12);
  }
  bool titled = false;
  for (const SceneClue& clue : all) {
    if (book.Clue(clue.def.id)) continue;
    // exchange hands back the old value, which is false just once, so the heading comes ahead of
    // the first missing clue and not at all when none is missing.
    if (!std::exchange(titled, true)) {
      pdf.Gap(6);
      pdf.Text(QueltLoc::Get("kit.host.notFoundTitle"), 11, KitPdf::Bold, 0.4f);
    }
    pdf.Text(clue.def.Title(), 10, false, 0.45f, 12);
  }
}

void WriteNotes(KitPdf& pdf, const Notebook& book) {
  bool titled = false;
  for (const NoteText& note : book.notes) {
    // A note tied to a clue is left to WriteClues, which sets it beneath that clue; only free
    // notes with text come here.
    if (!note.clue.empty() || note.text.empty()) continue;
    if (!std::exchange(titled, true)) Section(pdf, "kit.host.notes");
    pdf.Gap(3);
    pdf.Text(note.text, 10);
  }
  if (!book.pinned.empty()) Section(pdf, "kit.host.pinned");
  for (const NotePin& pin : book.pinned)
    pdf.Text(pin.title + KitParts::Between + QueltLoc::Get("kit.pin.kind." + pin.kind), 10);
}

}  // namespace

// Both arguments are copies held by the coroutine, so references into book stay valid while it
// waits for pictures.
Task<std::string> KitHost::Pdf(Notebook book, std::string whose) {
  const std::vector<SceneClue> all = QueltClues::All();
  // Counts notes on clues too: with two on clues and one free, the summary says 3 while the
  // section of notes lists 1.
  const auto notes = std::ranges::count_if(book.notes, [](const NoteText& note) { return !note.text.empty(); });
  const SceneMaker* maker = SceneMaker::Instance.Get();
  KitPdf pdf;
  pdf.Text(QueltLoc::Get("kit.host.whose", {whose}), 20, KitPdf::Bold);
  pdf.Text((maker && maker->myTP ? maker->myTP->Titre.value_or("") : "") + KitParts::Between +
               UI::QueltDates::DayTime(Dates::Now()),
           10, false, 0.4f);
  pdf.Text(QueltLoc::Get("kit.host.summary", {book.clues.size(), all.size(), notes, book.photos.size()}), 10, false,
           0.4f);
  WriteClues(pdf, book, all);
  WriteNotes(pdf, book);
  if (!book.photos.empty()) {
    pdf.Need(PhotoWidth);  // the heading stays with the first of them
    Section(pdf, "kit.host.photos");
  }
  std::vector<Task<std::string>> pictures;
  // The tasks are all made before the first is awaited, one for each photo in order, so
  // pictures[i] belongs to book.photos[i].
  for (const NotePhoto& photo : book.photos) pictures.push_back(KitPhotos::Jpeg(photo));
  for (size_t i = 0; i < pictures.size(); ++i) {
    const NotePhoto& photo = book.photos[i];
    const std::string names =
        photo.names.empty() ? QueltLoc::Get("kit.photo.nothing") : Text::Join(KitPhotos::Names(photo), ", ");
    const std::string caption = KitParts::Joined({names, QueltKit::Clock(photo.at)});
    std::string jpeg = co_await std::move(pictures[i]);
    // The size is read before jpeg is moved away. Without a width there is nothing to draw, and
    // the caption stands alone so that the photo still has its place.
    const auto [wide, high] = KitPdf::SizeOf(jpeg);
    if (wide > 0)
      pdf.Picture(std::move(jpeg), wide, high, PhotoWidth, caption);
    else
      pdf.Text(caption, 9.5f, false, 0.4f);
  }
  co_return co_await KitPdf::Write(std::move(pdf));
}

}  // namespace Quelt::Creator
