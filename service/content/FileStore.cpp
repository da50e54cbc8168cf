/*
 * Stores uploads under "files/", each in a folder with a random name, and finds them again by link
 * or request path. For PDFs it also counts pages, draws them as pictures and takes out their
 * words, by running command line programs under limits. Pictures and words are made in "drafts"
 * and then moved into the cache under "pages", where they may vanish at any time and are made
 * again when asked for. Find is the gate for request paths, and OfLink sends links through it too.
 */
#include "service/content/FileStore.h"

#include "base/Command.h"
#include "base/Log.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "service/net/Links.h"
#include "service/net/Reply.h"

namespace {

constexpr std::string_view UploadsFolder = "files/", PagePicture = "page-", Sharp = "-sharp";

// "page-7.jpg", or "page-7-sharp.jpg" for those who enlarge it.
struct PageName {
  int64_t page = 0;  // 0: it is none
  bool sharp = false;
  explicit PageName(const std::filesystem::path& picture) {
    std::string name = picture.stem().string();
    if (picture.extension() != ".jpg" || !name.starts_with(PagePicture)) return;
    sharp = name.ends_with(Sharp);
    name = name.substr(PagePicture.size(), name.size() - PagePicture.size() - (sharp ? Sharp.size() : 0));
    page = ToNumber(name);
    // Only the number's own spelling counts: "page-07.jpg" gives 7, which is written "7" and not
    // "07", so it is no page. Each picture thus has a single name, and is drawn and kept once.
    if (page < 1 || std::to_string(page) != name) page = 0;
  }
  std::string File() const {
    return std::string(PagePicture) + std::to_string(page) + std::string(sharp ? Sharp : "") + ".jpg";
  }
};

std::filesystem::path NextPage(const std::filesystem::path& picture) {
  PageName next(picture);
  // The sharp ones have no next: an empty path says so. After "page-7.jpg" comes "page-8.jpg".
  if (next.sharp) return {};
  ++next.page;
  return picture.parent_path() / next.File();
}

// Endings stand here in lower case, since Type lowers the file's own before it compares.
constexpr std::pair<const char*, const char*> Types[] = {
    {".glb", "model/gltf-binary"}, {".gltf", "model/gltf+json"}, {".png", "image/png"},        {".jpg", "image/jpeg"},
    {".jpeg", "image/jpeg"},       {".webp", "image/webp"},      {".gif", "image/gif"},        {".mp4", "video/mp4"},
    {".webm", "video/webm"},       {".mov", "video/quicktime"},  {".mp3", "audio/mpeg"},       {".wav", "audio/wav"},
    {".ogg", "audio/ogg"},         {".pdf", "application/pdf"},  {".json", "application/json"}};

// A name that is one plain part of a path: never a way out of the folder, never hidden.
bool IsPlain(std::string_view name) {
  return !name.empty() && name.size() <= 120 && name[0] != '.' &&
         name.find_first_not_of("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789._-") ==
             std::string_view::npos;
}

// Turns the name a file came with into one that IsPlain accepts, or Find would refuse its link
// later. Each run of other characters becomes one dash: "My  file (1).pdf" gives "My-file-1-.pdf".
std::string Plain(const std::string& name) {
  std::string plain;
  for (char c : Text::WithoutAccents(name)) {
    bool fits = std::isalnum(static_cast<unsigned char>(c)) || c == '.' || c == '_';
    if (fits || !plain.ends_with('-')) plain += fits ? c : '-';
  }
  size_t first = plain.find_first_not_of(".-");
  // With nothing but dots and dashes, `first` is npos and the whole name goes; "file-" is what
  // remains in the end.
  plain.erase(0, first);
  std::string end = std::filesystem::path(plain).extension();
  // At most 80 and 19 characters, so the ending survives the cut. Even with "file-" before it, a
  // name stays below the 120 that IsPlain allows.
  if (plain.size() > 100) plain = plain.substr(0, 80) + (end.size() < 20 ? end : "");
  // The names of page pictures are taken.
  return plain.empty() || plain.starts_with(PagePicture) ? "file-" + plain : plain;
}

bool IsPdf(std::string_view name) {
  // The length is checked first, since size() - 4 would wrap around for a shorter name.
  return name.size() >= 4 && Text::EqualIgnoringCase(name.substr(name.size() - 4), ".pdf");
}

std::filesystem::path DocumentIn(const std::filesystem::path& folder) {
  std::error_code ignored;
  for (const auto& file : std::filesystem::directory_iterator(folder, ignored)) {
    if (IsPdf(file.path().native())) return file.path();
  }
  return {};
}

constexpr const char *Document = "/document.pdf", *Drawn = "/drawn";

// Whether programs can be started that see only a part of this machine.
bool CanEnclose() {
  // Tried at the first call only; the answer then holds until the process ends.
  static const bool can = [] {
    const bool works = !RunCommand({"bwrap", "--ro-bind", "/", "/", "--unshare-all", "true"}, 5).empty();
    if (!works) Log::Warning("[Files] Without bubblewrap, programs that read PDFs see all files of this account.");
    return works;
  }();
  return can;
}

// Documents come from anybody: whatever one does to its reader, it ends soon and in little memory. The reader sees no
// other file of people, and no network. `words` name the document and, where it draws, a folder for that.
std::string ReadPdf(const std::filesystem::path& document, std::vector<std::string> words, int seconds = 20,
                    const std::filesystem::path& drawn = {}) {
  constexpr size_t Most = 10 << 20;  // of the words
  // The limits stand in front, so that everything started after them inherits them.
  std::vector<std::string> all{"prlimit", "--as=2000000000", "--cpu=" + std::to_string(seconds)};
  if (CanEnclose()) {
    for (const char* word : {"bwrap",         "--unshare-all", "--die-with-parent",
                             "--new-session", "--ro-bind",     "/usr",
                             "/usr",          "--symlink",     "usr/lib",
                             "/lib",          "--symlink",     "usr/lib64",
                             "/lib64",        "--symlink",     "usr/bin",
                             "/bin",          "--ro-bind-try", "/etc/fonts",
                             "/etc/fonts",    "--dev",         "/dev",
                             "--tmpfs",       "/tmp",          "--ro-bind"})
      all.emplace_back(word);
    // These two complete the last "--ro-bind" of the list: the document appears inside under a
    // fixed name, whatever it is called outside.
    all.insert(all.end(), {document.string(), Document});
    if (!drawn.empty()) all.insert(all.end(), {"--bind", drawn.string(), Drawn});
  } else {
    for (std::string& word : words) {
      // Without an enclosure the fixed names don't exist, so the real paths take their place:
      // "/drawn/page" becomes the draft's folder and "/page".
      if (word == Document) word = document.string();
      if (word.starts_with(Drawn)) word.replace(0, std::strlen(Drawn), drawn.string());
    }
  }
  all.insert(all.end(), words.begin(), words.end());
  return RunCommand(std::move(all), 20, Most);
}

// Once for each document: whoever has its link may ask for any page.
int CountPages(const std::filesystem::path& document) {
  constexpr int Most = 2000;
  const std::filesystem::path known = document.parent_path() / ".pages";  // nobody is sent this one
  // A count of 0 is kept as "0" and counts as known, so a document that can't be read isn't tried
  // again for each request. Only an empty file is.
  if (const std::optional<std::string> count = Files::Exists(known) ? Files::Read(known) : std::nullopt;
      count && !count->empty())
    return static_cast<int>(ToNumber(*count));
  int pages = 0;
  for (const std::string& line : Text::Lines(ReadPdf(document, {"pdfinfo", Document}, 2))) {
    if (line.starts_with("Pages:")) pages = static_cast<int>(std::clamp<int64_t>(ToNumber(line.substr(6)), 0, Most));
  }
  Files::Write(known, std::to_string(pages));
  return pages;
}

}  // namespace

// DrawPage uses folder_ and drawn_. Both are declared before pictures_, so they are made before it
// and outlive it. The callback holds `this`: the store has to stay where it is.
FileStore::FileStore(const std::filesystem::path& folder)
    : folder_(folder),
      drawn_(folder / "pages"),
      pictures_([this](const std::filesystem::path& picture) { return DrawPage(picture); }, NextPage) {
  std::filesystem::create_directories(folder / UploadsFolder);
  // A second store on the same folder would lose its drafts here while it draws.
  std::filesystem::remove_all(folder / "drafts");  // cut off when the service last ended
  std::filesystem::create_directories(folder / "drafts");
}

template <class F>
std::string FileStore::Put(const std::string& name, size_t size, F write) {
  // Gives "files/", a new id, "/" and the plain name. The folder of that id isn't made here:
  // `write` has to see to it.
  std::string place = std::string(UploadsFolder) + Secure::HexId() + "/" + Plain(name);
  if (!write((folder_ / place).string())) {
    // A full disk has its own exception, so that callers can tell it from other failures.
    if (Files::WhyNot() == std::strerror(ENOSPC)) throw DiskFull();
    throw std::runtime_error("a file of " + std::to_string(size) + " bytes could not be written");
  }
  return Links::Here + place;
}

std::string FileStore::Keep(const std::string& name, std::string_view bytes) {
  return Put(name, bytes.size(), [&](const std::string& path) { return Files::Write(path, bytes, Files::Lasting); });
}

std::string FileStore::Keep(const Form::File& file, const HttpRequest& request) {
  if (!request.upload) return Keep(file.name, file.bytes);
  return Put(file.name, file.bytes.size(),
             [&](const std::string& path) { return request.upload->Keep(file.bytes, path); });
}

std::filesystem::path FileStore::OfLink(const std::string& link) const {
  std::string_view rest = link;
  if (!rest.starts_with(Links::Here)) return {};
  return Find(std::string(rest.substr(std::strlen(Links::Here)))).value_or("");
}

void FileStore::Drop(const std::string& link) {
  // The whole folder of the id goes, and with it the page count that CountPages left there.
  // Pictures already drawn stay in the cache until it needs room.
  if (const std::filesystem::path file = OfLink(link); !file.empty()) remove_all(file.parent_path());
}

int FileStore::Pages(const std::string& link) const {
  if (!IsPdf(link)) return 0;
  const std::filesystem::path file = OfLink(link);
  if (file.empty()) return 0;
  const int pages = CountPages(file);
  if (pages > 0) pictures_.MakeSoon(DrawnPage(file.parent_path() / (std::string(PagePicture) + "1.jpg")));  // for lists
  return pages;
}

std::vector<std::string> FileStore::Words(const std::string& link, int64_t count) const {
  const std::filesystem::path file = OfLink(link);
  // A negative count would become a huge size in the resize below.
  if (count < 1 || file.empty()) return {};
  // Beside the pictures of pages, where the oldest go when they are many: a small document may have many words.
  const std::filesystem::path known = DrawnPage(file.parent_path() / "words");
  std::optional<std::string> words = Files::Exists(known) ? Files::Read(known) : std::nullopt;
  if (words) {
    drawn_.Use(known);
  } else {
    words = Text::Repaired(ReadPdf(file, {"pdftotext", "-enc", "UTF-8", Document, "-"}));
    const std::filesystem::path draft = folder_ / "drafts" / Secure::HexId();
    // An empty result isn't kept, so the next call reads the document again.
    if (!words->empty() && Files::Write(draft, *words)) drawn_.Take(draft, known);
  }
  std::vector<std::string> pages = Text::Split(*words, "\f");
  // Cuts off what follows the last page wanted, such as an empty piece after the final form feed,
  // and fills up what is missing: two pieces and a count of 3 give an empty third page.
  pages.resize(static_cast<size_t>(count));
  for (std::string& page : pages) page = Text::Trim(page);
  return pages;
}

std::string FileStore::Page(const std::string& link, int page) {
  // A link ending in "files/ab12/report.pdf" and page 7 give "files/ab12/page-7.jpg". Whether
  // there is such a page isn't looked at.
  return link.substr(0, link.rfind('/') + 1) + std::string(PagePicture) + std::to_string(page) + ".jpg";
}

std::optional<std::filesystem::path> FileStore::Find(const std::string& path) const {
  std::filesystem::path file = folder_;
  for (const std::string& part : Text::Split(Text::Trim(path, "/"), "/")) {
    // Each part is checked before it joins the path. ".." begins with a dot and is refused like
    // any hidden name.
    if (!IsPlain(part)) return {};
    file /= part;
  }
  // Only what lies in the folders that are meant to be seen.
  std::string top = Text::Split(Text::Trim(path, "/"), "/")[0];
  if (top != "files" && top != "outputs" && top != "assets" && top != "Videos") return {};
  std::error_code ignored;
  if (std::filesystem::is_regular_file(file, ignored)) return file;
  // No file has this name, so it may be a page picture. An upload can't be in its way, since Plain
  // keeps that beginning free. The folder has to exist, or made-up ids would start work.
  if (top != "files" || !PageName(file).page || !Files::Exists(file.parent_path())) return {};
  const std::filesystem::path picture = DrawnPage(file);
  if (!pictures_.Make(picture)) return {};
  // Marks the picture as used now, so that it is among the last to go when the cache makes room.
  drawn_.Use(picture);
  return picture;
}

// Pictures lie apart from the documents, since the oldest of them go when they are many.
std::filesystem::path FileStore::DrawnPage(const std::filesystem::path& picture) const {
  // Only the last folder and the name count: "files/ab12/page-7.jpg" becomes
  // "pages/ab12/page-7.jpg".
  return folder_ / "pages" / picture.parent_path().filename() / picture.filename();
}

bool FileStore::DrawPage(const std::filesystem::path& picture) const {
  const PageName name(picture);
  const std::filesystem::path document = DocumentIn(folder_ / UploadsFolder / picture.parent_path().filename());
  // Also false for each page of a document whose count is 0.
  if (document.empty() || name.page > CountPages(document)) return false;
  // Under a name of its own first: the picture is there as a whole, or not at all.
  const std::filesystem::path draft = folder_ / "drafts" / Secure::HexId();
  std::filesystem::create_directory(draft);
  // The size is that of the longer side in pixels.
  const std::string number = std::to_string(name.page), size = name.sharp ? "3200" : "1600";
  ReadPdf(document,
          {"pdftoppm", "-jpeg", "-jpegopt", "quality=90", "-singlefile", "-scale-to", size, "-f", number, "-l", number,
           Document, std::string(Drawn) + "/page"},
          20, draft);
  // With "-singlefile" the program adds no number to the name, so the picture is "page.jpg". If it
  // drew nothing, Take finds no draft and answers false; that is how a failure shows.
  const bool done = drawn_.Take(draft / "page.jpg", picture);
  Files::Remove(draft);
  return done;
}

bool FileStore::IsSlow(const std::string& path) const {
  // Most paths end here without a look at the disk. For the others the page number isn't compared
  // with the document: page 999 of a short one counts as slow too.
  if (path.find("/" + std::string(PagePicture)) == std::string::npos) return false;
  const std::filesystem::path file = folder_ / Text::Trim(path, "/");
  std::error_code ignored;
  return !std::filesystem::exists(file, ignored) && !Files::Exists(DrawnPage(file));
}

const char* FileStore::Type(const std::filesystem::path& file) {
  // "Photo.JPG" is looked up as ".jpg". Only the ending decides, not what the file holds.
  std::string end = Text::Lower(file.extension().string());
  for (auto& [known, type] : Types) {
    if (end == known) return type;
  }
  return "application/octet-stream";
}
