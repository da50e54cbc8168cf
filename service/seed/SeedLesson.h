#pragma once
#include <map>

#include "service/seed/SeedLibrary.h"
#include "service/seed/SeedScene.h"

// A lesson that comes with the program, as a file in assets/lessons describes it: what lies in the library of whoever
// made it, what stands in its scene, what is counted, and the scripts that lead through it. Its words are in a file of
// their own, which several may share.
//
//   "@t.sun"       the words of that name, in all languages; "@t.sun/lp" are "t.sun.l" and "t.sun.p" below each other
//   "@@player"     the text "@player" itself
//   "$bell"        the id of a document or of a thing in the scene, also inside a text: "char:$hugo"
//   "number:$pdf"  the same as a number
//   "&scoring"     another part of the file; "file:bell.wav" is the link of a sample
//   ["sign", 3]    what the file calls "sign" among its "short" forms, with 3 in the place of "%1"
//   ["each", "planets", "sign"]   the same for each entry of a list; a list may stand under its name in "lists"
//
// Where a thing stands is {"at": [x, y, z, facing]}. Those on a "bench" are placed as whoever stands before it sees
// them: to the right, up from its top, away, and turned to the right. What something is "about" is for readers of the
// file.
//
// What "needs" a sample is left out where that one is missing.
//
// In scripts, a block is its type, its inputs, and the blocks inside it: ["control_if", {"condition": …}, [ … ], [ …
// ]].
class SeedLesson {
 public:
  using Ids = std::map<std::string, std::string, std::less<>>;
  static Json Read(const std::string& name);  // a file of assets/lessons
  // `known`: ids of what was there before.
  SeedLesson(SeedFiles& files, const std::string& name, const SeedLibrary& library, Ids known = {});
  Json Scene(const std::string& scene) const { return scene_.Saved(scene); }  // as "scenes/saveObjects" takes it
  bool HasPage() const { return file_.contains("page"); }
  Json Page(const std::string& scene, const std::string& author) const { return page_.Saved(scene, author); }
  Json Part(const char* name) const;  // of the file; a null if it has none

 private:
  Json Words(const std::string& id) const;
  Json Whole(const Json& written) const;  // with words, ids and short forms filled in
  std::vector<Json> Rows(const Json& written) const;
  std::string Filled(const std::string& text) const;
  Json Document(const std::string& kind, const Json& row) const;
  std::vector<Json> Things() const;
  void Place(const Json& row);
  void Film(const Json& row);
  Json Block(const Json& written);
  SeedPage::Blocks Blocks(const Json& written);

  SeedFiles& files_;
  Json file_, words_;
  Ids ids_;
  SeedScene scene_;
  SeedPage page_;
};
