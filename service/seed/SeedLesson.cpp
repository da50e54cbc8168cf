/*
 * Reads a lesson from its JSON file and builds from it library documents, a scene and a page of
 * scripts. The constructor does the work in a fixed order: library first, then ids for the things,
 * then the things themselves, then the scripts, because the later ones name the earlier ones as
 * "$id". Two steps make the written form complete: Rows unfolds short forms and repetitions, and
 * Whole replaces references to words, files and ids. A name that can't be found throws, so a slip
 * in a file shows at once.
 */
#include "service/seed/SeedLesson.h"

#include <cmath>

#include "base/Numbers.h"
#include "base/data/Assets.h"
#include "service/seed/SeedCharacter.h"
#include "service/seed/SeedDialogue.h"
#include "service/seed/SeedFilm.h"
#include "service/seed/SeedQuiz.h"
#include "service/seed/SeedSheet.h"

namespace {

// A short form with what a row says in the places of "%1", "%2" and so on. What the row leaves out is left out.
Json Fill(const Json& form, const Json& row) {
  // The row begins with the name of the short form, so "%1" is row[1], and row[0] can't be
  // reached.
  const auto said = [&](char digit) {
    const auto at = static_cast<size_t>(digit - '0');
    return at > 0 && at < row.size() ? row[at] : Json();
  };
  // A percent sign without a digit from 1 to 9 after it is plain text: "100%" and "%0" stay as
  // they are.
  const auto isPlace = [](const std::string& text, size_t at) {
    return text[at] == '%' && at + 1 < text.size() && text[at + 1] >= '1' && text[at + 1] <= '9';
  };
  if (form.is_string()) {
    const std::string text = form.get<std::string>();
    // A text that is nothing but a place becomes the value itself and keeps its type: with 3 in
    // the row, "%1" gives the number 3, while "x%1" gives the text "x3".
    if (text.size() == 2 && isPlace(text, 0)) return said(text[1]);
    std::string filled;
    for (size_t at = 0; at < text.size(); ++at) {
      if (!isPlace(text, at)) {
        filled += text[at];
        continue;
      }
      const Json value = said(text[++at]);
      filled += value.is_string() ? value.get<std::string>() : WriteJson(value);
    }
    return filled;
  }
  if (!form.is_structured()) return form;
  Json filled = form.is_array() ? Json::array() : Json::object();
  for (const auto& [key, part] : form.items()) {
    Json value = Fill(part, row);
    // A null drops out together with its key. In a list the entries after it move up, so a form
    // whose positions count should have what may be missing at its end.
    if (value.is_null()) continue;
    if (form.is_array())
      filled.push_back(std::move(value));
    else
      filled[key] = std::move(value);
  }
  return filled;
}

// Reads x, y, z and, where it is given, the direction something faces, in degrees; without it that
// is 0.
SeedSpot SpotOf(const Json& at) {
  if (!at.is_array() || at.size() < 3) return {0, -500, 0};  // it only keeps something, and has no place
  return {at[0], at[1], at[2], at.size() > 3 ? at[3].get<double>() : 0};
}

// Things on a bench are placed as whoever stands before it sees them: x to the right, z away, turned to the right.
Json OnBench(const Json& bench, const Json& at) {
  // On a bench at 4, 0, 2 that faces 180, a thing at 0.5, 0.9, 0.3 turned by 90 comes to 4.5, 0.9,
  // 1.7 and faces 90. Heights simply add up.
  const SeedSpot middle = SpotOf(bench), spot = SpotOf(at);
  const double angle = middle.facing * 3.14159265358979 / 180, sine = std::sin(angle), cosine = std::cos(angle);
  // The plan is right-handed: seen from above, its x runs to the other side.
  return {middle.x - spot.x * cosine + spot.z * sine, middle.y + spot.y, middle.z + spot.x * sine + spot.z * cosine,
          middle.facing - spot.facing};
}

// A single number is the size in all three directions.
SeedScene::Size SizeOf(const Json& size) {
  if (size.is_array()) return {size[0], size[1], size[2]};
  return {size, size, size};
}

// Things that are called by plain words have their French names in a file of their own.
Json InAllLanguages(const Json& name) {
  // Read once, at the first name. A word that the file lacks keeps its English form in French too,
  // and a name that already comes by language passes unchanged.
  static const Json french = SeedLesson::Read("things.fr");
  if (!name.is_string()) return name;
  const std::string english = name.get<std::string>();
  return {{"en", english}, {"fr", TextOf(french, english, english)}};
}

std::string English(const Json& words) { return words.is_string() ? words.get<std::string>() : TextOf(words, "en"); }

}  // namespace

// Throws with the reason when the text can't be parsed, so a caller never goes on with half a
// file.
Json SeedLesson::Read(const std::string& name) {
  const Reading<Json> file = ReadJson(Assets::Read("lessons/" + name + ".json").value_or(""));
  if (!file) throw std::runtime_error("assets/lessons/" + name + ".json can't be read: " + file.why);
  return *file;
}

// The file may name another lesson's words; without that, they are looked for under its own name.
// words_ and page_ are made from file_, so file_ has to be declared before both of them in the
// class.
SeedLesson::SeedLesson(SeedFiles& files, const std::string& name, const SeedLibrary& library, Ids known)
    : files_(files),
      file_(Read(name)),
      words_(Read(TextOf(file_, "words", name) + ".words")),
      ids_(std::move(known)),
      scene_(files),
      page_(TextOf(PartOf(file_, "page"), "id"), TextOf(PartOf(file_, "page"), "name")) {
  // The order of the kinds matters. A row can speak of what was created before it: a dialogue
  // names its character, so characters must come first.
  for (const char* kind : {"items", "documents", "characters", "animations", "dialogues", "quizzes"}) {
    for (const Json& row : Rows(PartOf(PartOf(file_, "library"), kind))) {
      // A row whose sample file is missing is left out, and its id stays unknown. Whatever still
      // names it with "$" then throws.
      if (row.contains("needs") && files.Keep(row["needs"]).empty()) continue;
      ids_[TextOf(row, "id")] = library.Create(kind, Document(kind, row));
    }
  }
  const std::vector<Json> things = Things();
  // Ids are handed out before the first thing is placed, so a thing can name one that stands
  // further down. The check also catches an id that the library or the caller has taken already.
  for (const Json& row : things) {  // they speak of each other
    if (const std::string id = TextOf(row, "id"); !id.empty() && !ids_.emplace(id, files.NextId()).second)
      throw std::runtime_error("The lesson " + name + " has two things called " + id);
  }
  for (const Json& row : things) Place(row);
  const Json& page = PartOf(file_, "page");
  for (const Json& variable : PartOf(page, "numbers")) page_.Number(variable.get<std::string>().c_str());
  // The "when" is a single block. It goes through Blocks as a list of one, so that it may be a
  // short form too, and the first result is taken.
  for (const Json& script : Rows(PartOf(page, "scripts")))
    page_.When(Blocks(Json::array({script["when"]})).at(0), Blocks(script["do"]));
}

// A part that the file lacks stays null, which the caller tests for.
Json SeedLesson::Part(const char* name) const { return Whole(PartOf(file_, name)); }

// ---- what the file says

Json SeedLesson::Words(const std::string& id) const {
  // Without a slash, the id is looked up as it stands. With one, each letter after it is a line:
  // "fox/tq" takes "fox.t" and "fox.q", or "card.t" and "card.q" where the fox has none of its
  // own. The lines are joined for each language, with a line break between them. A letter that
  // neither has throws.
  const size_t slash = id.find('/');
  const auto found = words_.find(id.substr(0, slash));
  if (slash == id.npos && found != words_.end()) return *found;
  if (slash == id.npos) throw std::runtime_error("The lesson has no words called " + id);
  Json lines = Json::object();
  for (const char part : id.substr(slash + 1)) {  // what all cards have in common is written once
    const std::string own = id.substr(0, slash) + "." + part;
    const Json line = Words(words_.contains(own) ? own : std::string("card.") + part);
    for (const auto& [language, words] : line.items()) {
      const std::string before = TextOf(lines, language);
      lines[language] = before + (before.empty() ? "" : "\n") + words.get<std::string>();
    }
  }
  return lines;
}

std::string SeedLesson::Filled(const std::string& text) const {
  // Dots belong to a name, so "$door-1" looks for "door", but "$door." looks for "door." with its
  // dot. The letter is unsigned because isalnum isn't defined for negative values, which the bytes
  // of an accented letter can be.
  const auto isName = [](unsigned char letter) { return std::isalnum(letter) || letter == '.' || letter == '_'; };
  std::string filled;
  for (size_t at = 0; at < text.size();) {
    if (text[at] != '$') {
      filled += text[at++];
      continue;
    }
    const size_t from = ++at;
    while (at < text.size() && isName(static_cast<unsigned char>(text[at]))) ++at;
    const auto found = ids_.find(text.substr(from, at - from));
    // An unknown name throws; left in the text, it would reach the saved scene as a reference to
    // nothing.
    if (found == ids_.end()) throw std::runtime_error("The lesson has nothing called " + text.substr(from, at - from));
    filled += found->second;
  }
  return filled;
}

Json SeedLesson::Whole(const Json& written) const {
  if (written.is_string()) {
    const std::string text = written.get<std::string>();
    // This has to come before the test for a single "@": "@@mila" stands for the plain text
    // "@mila", which is neither looked up nor filled.
    if (text.starts_with("@@")) return text.substr(1);
    if (text.starts_with('@')) return Words(text.substr(1));
    // Puts in another part from the top of the file, itself made whole. A part that leads back to
    // itself would never end.
    if (text.starts_with('&')) return Whole(PartOf(file_, text.substr(1)));
    if (text.starts_with("file:")) return files_.Keep(text.substr(5));
    // For places that want an id as a number and not as text; what can't be read as one becomes 0.
    if (text.starts_with("number:")) return Numbers::ParseInt(Filled(text.substr(7))).value_or(0);
    return Filled(text);
  }
  if (written.is_array()) {
    Json whole = Json::array();
    // Rows runs at every depth, so short forms and "each" work in any list inside a value, not
    // only at the top of a part.
    for (const Json& part : Rows(written)) whole.push_back(Whole(part));
    return whole;
  }
  if (!written.is_object()) return written;
  Json whole = Json::object();
  // Keys are filled as well, so an object can be keyed by the id of a thing.
  for (const auto& [key, part] : written.items()) whole[Filled(key)] = Whole(part);
  return whole;
}

std::vector<Json> SeedLesson::Rows(const Json& written) const {
  std::vector<Json> rows;
  const auto add = [&](const Json& more) {
    for (Json& row : Rows(more)) rows.push_back(std::move(row));
  };
  for (const Json& row : written) {
    // Objects, texts and numbers pass unchanged. A list within the list is read by its first
    // entry, which has to be a text or another list: get throws on a number.
    if (!row.is_array() || row.empty()) {
      rows.push_back(row);
    } else if (row[0].is_array()) {
      // A list of rows is spliced into its surroundings, so one short form can stand for several
      // rows.
      add(row);
    } else if (row[0] == "each") {
      // The list is written in place or named from "lists". With the entries ["a", 1] and ["b",
      // 2], the form "lamp" and a last true, this gives ["lamp", "a", 1, true] and ["lamp", "b",
      // 2, true]. An entry that isn't a list counts as a list of one.
      for (const Json& entry :
           row[1].is_string() ? PartOf(PartOf(file_, "lists"), row[1].get<std::string>()) : row[1]) {
        Json one = Json::array({row[2]});
        for (const Json& part : entry.is_array() ? entry : Json::array({entry})) one.push_back(part);
        for (size_t i = 3; i < row.size(); ++i) one.push_back(row[i]);
        // The new row is unfolded in its turn, since it usually begins with the name of a short
        // form.
        add(Json::array({one}));
      }
    } else if (const Json form = PartOf(PartOf(file_, "short"), row[0].get<std::string>()); !form.is_null()) {
      // What the form gives is unfolded again, so forms can build on others. One that yields
      // itself would never end.
      add(Json::array({Fill(form, row)}));
    } else {
      rows.push_back(row);
    }
  }
  return rows;
}

// ---- the library

Json SeedLesson::Document(const std::string& kind, const Json& row) const {
  const auto words = [this](const std::string& id) { return Words(id); };
  // A part that the row lacks comes back as null.
  const auto whole = [&](const char* part) { return Whole(PartOf(row, part)); };
  if (row.contains("saved")) return whole("saved");  // as the library takes it
  if (kind == "items") return SeedLibrary::OfItem(whole("item"));
  if (kind == "documents") {
    SeedSheet sheet(whole("title"));
    // A block is its type and up to two objects; those that are left out are empty.
    for (const Json& block : row["blocks"])
      sheet.Add(block[0].get<std::string>().c_str(), block.size() > 1 ? Whole(block[1]) : Json::object(),
                block.size() > 2 ? Whole(block[2]) : Json::object());
    if (const Json& read = PartOf(row, "recording"); !read.is_null()) sheet.Recording(files_.Keep(read[0]), read[1]);
    return sheet.Saved();
  }
  if (kind == "characters") {
    SeedCharacter made(files_, whole("name"), row["look"], row["height"]);
    made.definition["role"] = whole("role");
    // A bare text is just the id of the words, without set or gesture.
    for (const Json& phrase : PartOf(row, "phrases")) {  // its words, set and gesture, and another id
      const auto part = [&](size_t at) { return phrase.size() > at ? phrase[at].get<std::string>() : ""; };
      const std::string id = phrase.is_string() ? phrase.get<std::string>() : part(0);
      made.AddPhrase(id, phrase.is_string() ? "" : part(1), Words(id), phrase.is_string() ? "" : part(2).c_str());
      // The other id is put in afterwards, because AddPhrase finds the recordings by the id of the
      // words. Passing the new id to it would look for files under the wrong name.
      if (!phrase.is_string() && !part(3).empty()) made.definition["phrases"].back()["id"] = part(3);
    }
    // A merge patch that isn't an object replaces its whole target, so a missing "more" must
    // become an empty object and not null. Inside the patch a null removes a key, and a list
    // replaces the former list.
    made.definition.merge_patch(whole("more").is_null() ? Json::object() : whole("more"));
    return SeedLibrary::OfCharacter(made.definition);
  }
  if (kind == "dialogues") {
    SeedDialogue talk(words, row["speaker"], PartOf(row, "settings"));
    for (const Json& step : row["steps"]) talk.Add(step);
    // The character is named by "$id", which is known by now because characters are created before
    // dialogues.
    talk.SpokenBy(Filled(row["by"]));
    return talk.Header();
  }
  // Quizzes are what remains. Animations have no branch above, so their rows have to come as
  // "saved".
  SeedQuiz quiz(whole("title"));
  quiz.settings = whole("settings");
  for (const Json& type : PartOf(row, "samples")) {  // one question of each kind, as they come with the program
    const std::string kind = type.get<std::string>();
    quiz.AskSample(kind, ReadJson(Assets::Read("questions/" + kind + ".json").value_or("")).OrDefault());
  }
  // Unfolded first and made whole after that, so a short form can contain references to words and
  // files.
  for (const Json& one : Rows(PartOf(row, "questions"))) {
    const Json ask = Whole(one);
    quiz.Ask(ask["type"], ask["text"], ask["seconds"], ask["data"], PartOf(ask, "after"), PartOf(ask, "more"));
  }
  return quiz.Saved();
}

// ---- the scene

std::vector<Json> SeedLesson::Things() const {
  // Things on a bench are lifted out of it, with their places turned into those of the scene. Both
  // the ids and the placing work on this one flat list, so what stands on a bench can be named
  // like anything else.
  std::vector<Json> things;
  for (Json& row : Rows(PartOf(file_, "things"))) {
    if (!row.contains("bench")) {
      things.push_back(std::move(row));
      continue;
    }
    for (Json& thing : Rows(row["things"])) {
      thing["at"] = OnBench(row["bench"], thing["at"]);
      things.push_back(std::move(thing));
    }
  }
  return things;
}

void SeedLesson::Place(const Json& row) {
  const auto text = [&](const char* part) { return Filled(TextOf(row, part)); };
  const Json given = Whole(PartOf(row, "has")), has = given.is_null() ? Json::object() : given;
  const SeedSpot spot = SpotOf(PartOf(row, "at"));
  const Json names = InAllLanguages(Whole(PartOf(row, "name")));
  const std::string name = English(names);
  // The id goes to the next thing that is added, so this has to come before the branches below,
  // each of which adds its own.
  if (const std::string id = TextOf(row, "id"); !id.empty()) scene_.CallNext(ids_.at(id));
  // The first key that fits decides what the row is; with both "shape" and "model" it would be a
  // shape. A row with none of these keys ends as words, which show its name.
  if (row.contains("shape")) {
    scene_.Shape(text("shape").c_str(), name, spot, SizeOf(row["size"]), text("colour").c_str(), has);
  } else if (row.contains("model")) {
    scene_.Model(name.c_str(), text("model").c_str(), spot, has);
  } else if (row.contains("character")) {
    const Json placed = Whole(PartOf(row, "as"));
    scene_.Character(text("character"), name, spot, placed.is_null() ? Json::object() : placed, has);
  } else if (row.contains("lamp")) {
    scene_.Lamp(name.c_str(), spot, row["lamp"]);
  } else if (row.contains("effect")) {
    scene_.Template("Effects/" + text("effect"), name, spot, has);
  } else if (row.contains("template")) {
    scene_.Template(text("template"), name, spot, has);
  } else if (row.contains("file")) {
    // The file may differ by language. The English one places the document, and the others are
    // added to it afterwards.
    const Json file = Whole(row["file"]);
    scene_.Document(text("type").c_str(), name.c_str(), English(file).c_str(), spot, row["size"], has);
    scene_.TranslateLast(file);
  } else if (row.contains("film")) {
    Film(row);
  } else if (row.contains("point")) {
    scene_.Point(name, spot);
  } else if (row.contains("arrival")) {
    scene_.Arrival(spot);
  } else {
    scene_.Words(name, TextOf(row, "letters", "38").c_str(), spot, has);
  }
  // These calls change the thing that was added last, so they have to follow the branches
  // directly. A film is passed over, as it has taken its name from the row itself.
  if (!row.contains("film")) scene_.NameLast(names);
  if (row.value("fixed", false)) scene_.FixLast();
  if (row.value("hidden", false)) scene_.HideLast();
}

// Each clip begins with its lane and its second.
void SeedLesson::Film(const Json& row) {
  SeedFilm film(English(Whole(row["name"])).c_str(), row["film"]);
  // A camera is given by two places: where it stands and what it looks at. A shot has one such
  // pair, a flight has its seconds and then two pairs, for the start and the end.
  const auto place = [](const Json& at) { return SeedFilm::Place{at[0], at[1], at[2]}; };
  for (const Json& clip : row["clips"]) {
    const std::string lane = clip[0];
    const double at = clip[1];
    // The optional object at the end of a clip, with its references replaced; empty when it is
    // left out.
    const auto more = [&](size_t number) { return clip.size() > number ? Whole(clip[number]) : Json::object(); };
    if (lane == "shot")
      film.Shot(at, {place(clip[2]), place(clip[3])}, more(4));
    else if (lane == "flight")
      film.Flight(at, clip[2], {place(clip[3]), place(clip[4])}, {place(clip[5]), place(clip[6])}, more(7));
    else if (lane == "line")
      film.Line(at, clip[2]);
    else if (lane == "card")
      film.Card(at, clip[2], clip[3].get<std::string>().c_str());
    else if (lane == "fade")
      film.Fade(at, clip[2], clip[3].get<std::string>().c_str(),
                clip.size() > 4 ? clip[4].get<std::string>() : "#000000");
    else if (lane == "music")
      film.Music(at, clip[2]);
    else if (lane == "act")
      film.Act(at, Filled(clip[2]), clip[3].get<std::string>().c_str(), Filled(clip[4]));
    else
      throw std::runtime_error("A film has no " + lane);
  }
  // The clips have only been collected until now. This adds the film to the scene, and must come
  // after the last of them.
  film.PutInto(scene_);
}

// ---- scripts

SeedPage::Blocks SeedLesson::Blocks(const Json& written) {
  // Rows may turn one written block into several or into none, so the result can differ in length
  // from what is written.
  SeedPage::Blocks blocks;
  for (const Json& block : Rows(written)) blocks.push_back(Block(block));
  return blocks;
}

Json SeedLesson::Block(const Json& written) {
  // A block is written as its type, its inputs, the blocks inside it and those of a second branch;
  // all but the type can be left out. Blocks and Block call each other, so they nest to any depth.
  const std::string type = written[0];
  if (type == "variable") return page_.Value(written[1]);
  const Json given = written.size() > 1 ? written[1] : Json::object();
  Json inputs = Json::object();
  // An input that is a list is itself a block, such as a variable or a comparison, and is built
  // first. Other inputs are plain values, in which references are replaced.
  for (const auto& [name, value] : given.items())
    inputs[name] = value.is_array() ? Blocks(Json::array({value})).at(0) : Whole(value);
  Json block =
      page_.Block(type.c_str(), std::move(inputs), written.size() > 2 ? Blocks(written[2]) : SeedPage::Blocks());
  // The second branch follows the inner blocks in the body as an entry of its own, so the block
  // has to be made before it.
  if (written.size() > 3) block["body"].push_back({{"branch", Blocks(written[3])}});
  return block;
}
