#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

struct DatabaseFailure : std::runtime_error {
  DatabaseFailure(const std::string& what, int number) : std::runtime_error(what), code(number) {}
  bool Full() const;     // the disk had no room left
  bool Damaged() const;  // the file is no whole database
  bool TooMuch() const;  // a write names more than it may, see Database::BeginWrite
  int code;
};

// Bytes that are no text.
struct Blob {
  std::string_view bytes;
};

// A question to a database and its rows: `while (rows.Next()) rows.Text(0)`. Texts last until the next row.
class Rows {
 public:
  template <class... Values>
  Rows(class Database& database, std::string_view sql, const Values&... values) : Rows(database, sql, Nothing()) {
    int at = 0;
    (Bind(++at, values), ...);
  }
  Rows(const Rows&) = delete;
  ~Rows();
  bool Next();
  int64_t Number(int column) const;
  double Real(int column) const;
  std::string_view Text(int column) const;
  bool Empty(int column) const;

  void Bind(int at, std::nullptr_t);
  void Bind(int at, int64_t value);
  void Bind(int at, int value) { Bind(at, int64_t{value}); }
  void Bind(int at, bool value) { Bind(at, int64_t{value}); }
  void Bind(int at, double value);
  void Bind(int at, std::string_view value);  // the text must live until the rows are read
  void Bind(int at, Blob value);              // and so must these
  void Bind(int at, const std::string& value) { Bind(at, std::string_view(value)); }
  void Bind(int at, const char* value) { Bind(at, std::string_view(value)); }
  template <class T>
  void Bind(int at, const std::optional<T>& value) {
    value ? Bind(at, *value) : Bind(at, nullptr);
  }

 private:
  struct Nothing {};
  Rows(Database& database, std::string_view sql, Nothing);

  sqlite3_stmt* statement_;
  std::vector<sqlite3_stmt*>* home_;  // where it rests for the next who asks the same
};

// One connection to a database file. Statements are prepared once.
class Database {
 public:
  enum class Use { Read, Write };
  Database(const std::filesystem::path& file, Use use);
  Database(const Database&) = delete;
  ~Database();

  // The rows read the values while one goes through them, so a text needs a name that lasts as long.
  template <class... Values>
  Rows Ask(std::string_view sql, Values&&... values) {
    static_assert((!std::is_same_v<std::remove_const_t<Values>, std::string> && ...),
                  "This text ends before the rows are read: keep it in a variable");
    return Rows(*this, sql, values...);
  }
  // Answers how many rows were changed.
  template <class... Values>
  int Run(std::string_view sql, const Values&... values) {
    Rows rows(*this, sql, values...);
    while (rows.Next()) {}
    return Changed();
  }
  // Answers the id of the new row.
  template <class... Values>
  int64_t Add(std::string_view sql, const Values&... values) {
    Run(sql, values...);
    return LastId();
  }
  void RunAll(const std::string& script);
  // Whether a row has exactly this text there. Nothing is copied, which takes long for large ones.
  bool Holds(const char* table, const char* column, int64_t row, std::string_view text);
  // Triggers note what the texts of a write name, and everybody waits for that: it fails where they name more.
  void BeginWrite(size_t mostNamed);
  bool InTransaction() const;
  // What was committed until now survives a power cut. For a connection with "synchronous = NORMAL".
  void Sync();
  // Whether its file was deleted or replaced while it was open: what is written then is lost. From any thread.
  bool Gone() const;

 private:
  friend class Rows;
  struct Hash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  struct Names;
  int Changed() const;
  int64_t LastId() const;
  bool HasFile(const std::string& name);

  const std::filesystem::path file_;
  ino_t inode_ = 0;
  size_t mayName_ = SIZE_MAX;                    // the write that runs
  std::unordered_map<std::string, bool> files_;  // that it names, and whether they are there
  bool isUnsure_ = false;                        // a sync has failed
  sqlite3* connection_ = nullptr;
  std::unordered_map<std::string, std::vector<sqlite3_stmt*>, Hash, std::equal_to<>> idle_;
};
