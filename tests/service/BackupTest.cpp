/*
 * Runs the backup script under sh while shell functions take the place of df, sleep, rsync and
 * sqlite3. Each case gets fresh folders, the script's fixed paths are rewritten to point there,
 * and the functions act as the case asks. What the script prints and its exit status end up in one
 * text that is searched for the expected words, and the unfinished folder must be gone.
 */
#include "base/Command.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "tests/service/Visitor.h"
#include "tests/support/Fixture.h"

// Runs docs/service/backup with a disk and a database program that say what a case wants.
TEST(Backup, SaysWhatIsWrongAndLeavesNothingHalfDone) {
  const std::string script = *Files::Read(Fixture("../docs/service/backup"));
  struct Case {
    const char *what, *free, *copies, *original;  // the latter two: what the program answers
    const char* says;
  };
  const Case cases[] = {{"all is well", "900", "true", "ok", "ended with 0"},
                        {"the disk is nearly full", "100", "true", "ok", "There is no room"},
                        {"the copy fails", "900", "false", "ok", "is not damaged"},
                        {"the database is damaged", "900", "false", "row 7 missing", "restore the latest one"}};
  for (const Case& one : cases) {
    Place place;
    const std::string from = place.folder / "data", to = place.folder / "backups";
    for (const char* file : {"quelt.db", "rooms.db", "files/1/a.png"}) Files::Write(from + "/" + file, "some bytes");
    const std::string programs =
        "df() { echo Avail Size; echo " + std::string(one.free) + " 1000; }\n" + "sleep() { :; }\nrsync() { cp -r " +
        from + "/files " + to + "/unfinished/; }\n" + "sqlite3() { case \"$*\" in *.backup*) cp " + from +
        "/quelt.db " + to + "/unfinished/quelt.db; " + one.copies + ";; *) echo '" + one.original + "';; esac; }\n";
    std::string run = Text::Replace(script, "/var/lib/quelt", from);
    // A shell looks for functions before programs, so these win, provided they stand ahead of the
    // first use: hence right after set -eu.
    run = Text::Replace(Text::Replace(run, "/var/backups/quelt", to), "set -eu\n", "set -eu\n" + programs);
    // The inner parentheses make a subshell. An exit in the script ends only that, and the echo
    // can still report its status.
    const std::string said = RunCommand({"sh", "-c", "(" + run + ") 2>&1; echo ended with $?"}, 20);
    EXPECT_NE(said.find(one.says), std::string::npos) << one.what << ": " << said;
    EXPECT_EQ(said.find("restore") == std::string::npos, one.original == std::string("ok")) << one.what;
    EXPECT_FALSE(std::filesystem::exists(to + "/unfinished")) << one.what;
  }
}
