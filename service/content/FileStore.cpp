#include "service/content/FileStore.h"

#include "base/Command.h"
#include "base/Files.h"
#include "base/Random.h"
#include "base/Text.h"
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
    if (page < 1 || std::to_string(page) != name) page = 0;
  }
  std::string File() const {
    return std::string(PagePicture) + std::to_string(page) + std::string(sharp ? Sharp : "") + ".jpg";
  }
};

std::filesystem::path NextPage(const std::filesystem::path& picture) {
  PageName next(picture);
  if (next.sharp) return {};
  ++next.page;
  return picture.parent_path() / next.File();
}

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

std::string Plain(const std::string& name) {
  std::string plain;
  for (char c : Text::WithoutAccents(name)) {
    bool fits = std::isalnum(static_cast<unsigned char>(c)) || c == '.' || c == '_';
    if (fits || !plain.ends_with('-')) plain += fits ? c : '-';
  }
  size_t first = plain.find_first_not_of(".-");
  plain.erase(0, first);
  std::string end = std::filesystem::path(plain).extension();
  if (plain.size() > 100) plain = plain.substr(0, 80) + (end.size() < 20 ? end : "");
  // The names of page pictures are taken.
  return plain.empty() || plain.starts_with(PagePicture) ? "file-" + plain : plain;
}

// Documents come from anybody: whatever one does to its reader, it ends soon and in little memory.
std::string ReadPdf(std::vector<std::string> words, int seconds = 20) {
  words.insert(words.begin(), {"prlimit", "--as=2000000000", "--cpu=" + std::to_string(seconds)});
  return RunCommand(std::move(words), 20);
}

}  // namespace

FileStore::FileStore(const std::filesystem::path& folder)
    : folder_(folder), pictures_([this](const std::filesystem::path& picture) { return DrawPage(picture); }, NextPage) {
  std::filesystem::create_directories(folder / UploadsFolder);
  std::filesystem::remove_all(folder / "drafts");  // cut off when the service last ended
  std::filesystem::create_directories(folder / "drafts");
}

template <class F>
std::string FileStore::Put(const std::string& name, size_t size, F write) {
  std::string place = std::string(UploadsFolder) + Secure::HexId() + "/" + Plain(name);
  if (!write((folder_ / place).string())) {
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
  if (const std::filesystem::path file = OfLink(link); !file.empty()) remove_all(file.parent_path());
}

int FileStore::Pages(const std::string& link) const {
  if (link.size() < 4 || !Text::EqualIgnoringCase(std::string_view(link).substr(link.size() - 4), ".pdf")) return 0;
  std::filesystem::path file = OfLink(link);
  if (file.empty()) return 0;
  int pages = 0;
  for (const std::string& line : Text::Lines(ReadPdf({"pdfinfo", file.string()}, 2))) {
    if (line.starts_with("Pages:")) pages = static_cast<int>(std::clamp<int64_t>(ToNumber(line.substr(6)), 0, 2000));
  }
  if (pages > 0) pictures_.MakeSoon(file.parent_path() / (std::string(PagePicture) + "1.jpg"));  // lists show it first
  return pages;
}

std::vector<std::string> FileStore::Words(const std::string& link, int64_t count) const {
  const std::filesystem::path file = OfLink(link);
  if (count < 1 || file.empty()) return {};
  const std::filesystem::path known = file.parent_path() / ".words";  // nobody is sent this one
  std::optional<std::string> words = Files::Exists(known) ? Files::Read(known) : std::nullopt;
  if (!words) {
    words = Text::Repaired(ReadPdf({"pdftotext", "-enc", "UTF-8", file.string(), "-"}));
    if (!words->empty()) Files::Write(known, *words);
  }
  std::vector<std::string> pages = Text::Split(*words, "\f");
  pages.resize(static_cast<size_t>(count));
  for (std::string& page : pages) page = Text::Trim(page);
  return pages;
}

std::string FileStore::Page(const std::string& link, int page) {
  return link.substr(0, link.rfind('/') + 1) + std::string(PagePicture) + std::to_string(page) + ".jpg";
}

std::optional<std::filesystem::path> FileStore::Find(const std::string& path) const {
  std::filesystem::path file = folder_;
  for (const std::string& part : Text::Split(Text::Trim(path, "/"), "/")) {
    if (!IsPlain(part)) return {};
    file /= part;
  }
  // Only what lies in the folders that are meant to be seen.
  std::string top = Text::Split(Text::Trim(path, "/"), "/")[0];
  if (top != "files" && top != "outputs" && top != "assets" && top != "Videos") return {};
  std::error_code ignored;
  if (std::filesystem::is_regular_file(file, ignored)) return file;
  if (top == "files" && PageName(file).page && pictures_.Make(file)) return file;
  return {};
}

bool FileStore::DrawPage(const std::filesystem::path& picture) const {
  const PageName name(picture);
  std::error_code ignored;
  for (auto& file : std::filesystem::directory_iterator(picture.parent_path(), ignored)) {
    if (!Text::EqualIgnoringCase(file.path().extension().string(), ".pdf")) continue;
    // Under a name of its own first: the picture is there as a whole, or not at all.
    std::filesystem::path draft = folder_ / "drafts" / Secure::HexId();
    const std::string number = std::to_string(name.page), size = name.sharp ? "3200" : "1600";
    ReadPdf({"pdftoppm", "-jpeg", "-jpegopt", "quality=90", "-singlefile", "-scale-to", size, "-f", number, "-l",
             number, file.path().string(), draft.string()});
    draft += ".jpg";
    std::filesystem::rename(draft, picture, ignored);
    return std::filesystem::exists(picture, ignored);
  }
  return false;
}

bool FileStore::IsSlow(const std::string& path) const {
  if (path.find("/" + std::string(PagePicture)) == std::string::npos) return false;
  std::error_code ignored;
  return !std::filesystem::exists(folder_ / Text::Trim(path, "/"), ignored);
}

const char* FileStore::Type(const std::filesystem::path& file) {
  std::string end = Text::Lower(file.extension().string());
  for (auto& [known, type] : Types) {
    if (end == known) return type;
  }
  return "application/octet-stream";
}
