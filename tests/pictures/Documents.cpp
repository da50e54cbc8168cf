/*
 * Photographs the library window with its documents, first on a desktop and then on a phone. The
 * desktop pass begins with the empty library and then fills it; the phone pass doesn't fill it but
 * takes the first of the documents it finds, so the order of the passes matters. Tasks are awaited
 * with Wait, states of the library with Until, and plain time with Rest. Both passes end with a
 * server that can't be reached, after which the address and the language are put back.
 */
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/DocsSection.h"
#include "app/backend/client/ApiConnection.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// Three pages that look like a plan, and no more than a reader needs.
std::string Pdf(const std::string& words) {
  std::string pdf =
      "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>endobj\n"
      "5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>endobj\n";
  // Objects 1, 2 and 5 are the catalog, the page list and the font, so the pages get 3 and 4 and
  // their drawings 6 and 7: page 1 is object 4 and points to object 7. A third page would get
  // number 5, which the font has, and would need a place in Kids and Count.
  for (int page = 0; page < 2; ++page) {
    // The words land between parentheses in a PDF string, so they must not bring an unpaired
    // parenthesis or a backslash.
    const std::string drawing = "BT /F 30 Tf 50 740 Td (" + words +
                                ") Tj /F 14 Tf 0 -40 Td (Meet at the gate. Count everybody.) Tj ET "
                                "0.2 0.5 0.7 rg 50 300 220 320 re f 0.9 0.6 0.2 rg 300 420 240 200 re f";
    const std::string number = std::to_string(6 + page);
    // Length counts the drawing alone, without the line breaks that part it from stream and
    // endstream.
    pdf += std::to_string(3 + page) +
           " 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Resources<</Font<</F 5 0 R>>>>/Contents " + number +
           " 0 R>>endobj\n" + number + " 0 obj<</Length " + std::to_string(drawing.size()) + ">>stream\n" + drawing +
           "\nendstream endobj\n";
  }
  return pdf + "trailer<</Root 1 0 R>>\n%%EOF\n";
}

// Lets the visitor go on until the task is done, then hands out its result.
template <class T>
T Wait(Visitor& visitor, Task<T> task) {
  visitor.Until([&] { return task.Done(); });
  return task.Result();
}

DocDef Fill(Visitor& mila) {
  std::vector<std::string> pdfs;
  for (const char* name : {"Escape routes", "First aid at the bench", "Floor plan"}) {
    auto stored = Wait(
        mila, QueltLibraryFiles::Store(
                  {.name = std::string(name) + ".pdf", .bytes = Pdf(name), .type = "PDF", .mime = "application/pdf"}));
    pdfs.push_back(DocRef::OfPdf(IntOf(*stored, "id")));
  }
  DocDef last;
  for (const char* name : {"Studio rules", "Before the first shift", "Fire drill"}) {
    DocDef base;
    base.kind = DocDef::Knowledge;
    base.title.Set("en", name);
    // pdfs keeps the order of the names above: 0 is the escape routes, 1 the first aid, 2 the
    // floor plan. The last chapter has no documents, so an empty one can be seen too.
    base.chapters = {{.name = LocText("Leaving the building"), .docs = {pdfs[0], pdfs[2]}},
                     {.name = LocText("When somebody is hurt"), .docs = {pdfs[1]}},
                     {.name = LocText("After the drill")}};
    last = *Wait(mila, QueltDocs::Library().Create(base)).document;
  }
  QueltOrganizer::Move(DocDef::Kind, QueltDocs::Library().Mine()[2].id, "Safety");
  QueltOrganizer::AddFolder(DocDef::Kind, "For newcomers");
  QueltOrganizer::SetFavourite(DocDef::Kind, last.id, true);
  return last;
}

void SavePage(const std::string& name) { Picture::Shoot(name + ".png"); }
// The condition never holds, so Until uses up its seconds and this is a pause.
void Rest(Visitor& mila, double seconds = 1.2) {
  mila.Until([] { return false; }, seconds);
}

}  // namespace

// The library window with its documents: empty, full, while one is written, and in both languages.
PICTURE("documents") {
  for (bool phone : {false, true}) {
    Visitor mila;
    Picture::OnDevice(phone);
    const std::string name = phone ? "documents-phone" : "documents";
    if (!phone) {
      QueltLibrary::Open("documents");
      mila.Until([] { return QueltDocs::Library().MineRead(); });
      Rest(mila);
      SavePage(name + "-empty");
    }
    const DocDef open = phone ? DocDef() : Fill(mila);
    for (const char* language : {"en", "fr"}) {
      Quelt::UI::QueltLoc::SetLanguage(language);
      const std::string there = name + "-" + language;
      // Closed and opened again after the change of language, so that the window is shown from its
      // start in the new one.
      QueltLibrary::Close();
      QueltLibrary::Open("documents");
      mila.Until([] { return QueltDocs::Library().MineRead(); });
      Rest(mila, 3);
      SavePage(there);
      mila.stage.Click("Bar/Select");
      mila.stage.Click("Picked/list.pick.all");
      Rest(mila, 1);
      SavePage(there + "-picking");
      mila.stage.Click("Picked/common.done");
      auto& section = static_cast<DocsSection&>(*QueltLibrary::Find("documents"));
      section.Open(QueltDocs::Library().Mine()[0]);
      Rest(mila);
      SavePage(there + "-base");
      mila.stage.Click(*mila.stage.Shown("Chapter2").Find("docs.kb.addDoc"));
      Rest(mila, 2);
      SavePage(there + "-add");
      mila.stage.Click("QueltDocPicker/Card/Head/Close");
      section.Close();
    }
    // Fill gives its three bases the same chapters, so whichever of them comes first, this opens
    // the escape routes.
    DocReader::Open(QueltDocs::Library().Mine()[0].chapters[0].docs[0]);
    Rest(mila, 3);
    SavePage(name + "-reader");
    DocReader::Close();
    QueltLibrary::Close();
    QueltDocs::Library().Reset();
    // Port 1 of this machine stands in for a server that doesn't answer. The exchange returns the
    // real address, which has to go back before the next pass needs the server.
    const std::string domain = std::exchange(ApiConnection::Instance->Domain, "http://127.0.0.1:1");
    QueltLibrary::Open("documents");
    mila.Until([] { return QueltDocs::Library().MineFailing(); });
    Rest(mila);
    SavePage(name + "-offline");
    ApiConnection::Instance->Domain = domain;
    // The loop above ends in French.
    Quelt::UI::QueltLoc::SetLanguage("en");
  }
}
