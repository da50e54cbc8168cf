#pragma once
#include <functional>
#include <optional>
#include <typeinfo>
#include <vector>

#include "base/Task.h"
#include "base/data/Record.h"

// The files and objects that come with the program, by a path without a file's ending:
// `Resources::Get<Texture>("QUELT/Cursors/hand32")`. They are files under assets/, or objects made in code; missing
// gives none. Each is made once and then shared.
class Resources {
 public:
  template <class T>
  static Own<T> Get(std::string_view path) {
    return Cast<T>(Find(path, typeid(T)));
  }
  // The same, read and decoded beside the main thread.
  template <class T>
  static Task<Own<T>> Load(std::string path) {
    co_return Cast<T>(co_await Fetch(std::move(path), &typeid(T)));
  }
  template <class T>
  static std::vector<Own<T>> All(std::string_view folder) {  // ordered by name
    std::vector<Own<T>> all;
    for (const std::string& path : Paths(folder)) {
      if (Own<T> one = Get<T>(path)) all.push_back(std::move(one));
    }
    return all;
  }

  static std::optional<std::string> ReadText(std::string_view path);  // a .json or .txt file
  template <class T>
  static std::optional<T> ReadRecord(std::string_view path) {
    std::optional<std::string> text = ReadText(path);
    if (!text) return {};
    Reading<T> record = Record::Read<T>(*text);
    if (!record) {
      Unusable(path, record.why);
      return std::optional<T>();
    }
    return std::move(*record);
  }

  // The content of any other file, of a type that its ending stands for; none where it stands for another.
  static Task<Own<Object>> Open(std::string file, const std::type_info* type);

  static bool Has(std::string_view path);
  // The paths of all resources in a folder, those made in code included: sorted, each once, without endings.
  static std::vector<std::string> Paths(std::string_view folder);
  static void Sweep();  // lets go of everything that nobody uses

  // An object made in code, when it is first asked for.
  static void Add(std::string path, std::function<Own<Object>()> make);
  // Says how files with an ending become objects. Reading works beside the main thread, and what it returns finishes on
  // it; an exception from either is logged, and the file counts as missing.
  using Finish = std::function<Own<Object>()>;
  using Read = Finish (*)(std::string name, std::string bytes);
  template <class T>
  static void AddKind(std::string ending, Read read) {
    AddKind(typeid(T), std::move(ending), read);
  }

 private:
  friend class LocalCatalogue;
  template <class T>
  static Own<T> Cast(const Own<Object>& object) {
    return Own<T>(dynamic_cast<T*>(object.Get()));
  }
  static Own<Object> Find(std::string_view path, const std::type_info& type);
  static Task<Own<Object>> Fetch(std::string path, const std::type_info* type);
  static void AddKind(const std::type_info& type, std::string ending, Read read);
  static void Unusable(std::string_view path, const std::string& why);
};
