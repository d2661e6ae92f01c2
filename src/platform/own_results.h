#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "platform/staged_files.h"
#include "platform/temporary_folder.h"

namespace lumora {

// Notes in a finished file that the program made it, and of what and how: `origin` tells it in any words. The
// note is void as soon as somebody changes the file. Some drives keep no such notes: files there are never
// taken for the program's own.
void note_origin(const std::filesystem::path& file, std::string_view origin);
[[nodiscard]] bool is_made_from(const std::filesystem::path& file, std::string_view origin);
[[nodiscard]] bool is_own_result(const std::filesystem::path& file);  // of whatever

// The error for a user who knows a file, or what lies in a folder, by another path than the program used.
[[nodiscard]] Error name_path(Error error, const std::filesystem::path& used,
                              const std::filesystem::path& known);

// Results of one source, whose names the program makes up, in a folder where anything may lie already. No
// file is replaced, except earlier results of the same origin that nobody has changed: a name that is taken
// gets a number, "scan_2.docx" for "scan.docx". Several programs may write to one folder at the same time.
class OwnResults {
  public:
    // The file name for a base name such as "scan" or "scan_2".
    using NameOf = std::function<std::string(const std::string& base_name)>;

    // Makes `folder` when it is missing.
    [[nodiscard]] static Result<OwnResults> create(const std::filesystem::path& folder,
                                                   std::string base_name);

    [[nodiscard]] const std::string& base_name() const { return base_name_; }

    // A hidden folder in it. Write the results there, best at the path that place() gives: errors then name
    // the file as it will be called.
    [[nodiscard]] const std::filesystem::path& staging() const { return staging_.path(); }
    [[nodiscard]] std::filesystem::path place(const NameOf& name) const;

    // A result that was written. With an ending its name is the base name and that.
    void add(std::filesystem::path staged, NameOf name);
    void add(std::filesystem::path staged, std::string ending);

    // An error in writing, with the paths that the user knows.
    [[nodiscard]] Error explain(Error error) const;

    struct Published {
        std::vector<std::filesystem::path> paths;  // in the order of add()
        std::string note;                          // tells the user of a new name; empty: it was free
    };

    // Moves the results added to their names, which all have the same number.
    [[nodiscard]] Result<Published> publish(std::string_view origin);

  private:
    struct Staged {
        std::filesystem::path path;
        NameOf name;
    };

    OwnResults(std::filesystem::path folder, std::string base_name, TemporaryFolder staging)
        : folder_(std::move(folder)), base_name_(std::move(base_name)), staging_(std::move(staging)) {}

    [[nodiscard]] std::string name_of(const NameOf& name, int number) const;
    [[nodiscard]] std::vector<FileMove> moves(int number) const;

    std::filesystem::path folder_;
    std::string base_name_;
    TemporaryFolder staging_;
    std::vector<Staged> results_;
};

}  // namespace lumora
