#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

#include "platform/paths.h"

// A folder of a test's own, gone when the test ends.
class TemporaryFolder {
public:
    TemporaryFolder() {
        // Players have folders with a dot in their name, too.
        std::string name = std::filesystem::temp_directory_path() / "vivarions.test-XXXXXX";
        if (!mkdtemp(name.data())) std::abort();
        path = name + "/";
    }
    ~TemporaryFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    // The folder, ending in "/", or a file in it.
    std::string Path(std::string_view name = {}) const { return path + std::string(name); }

    void Write(std::string_view name, std::string_view content) const {
        const std::filesystem::path file = Path(name);
        std::filesystem::create_directories(file.parent_path());
        // It may be a link to a file that others use.
        std::error_code ignored;
        std::filesystem::remove(file, ignored);
        std::ofstream(file, std::ios::binary) << content;
    }
    // Empty when there is no such file.
    std::string Read(std::string_view name) const {
        std::ifstream stream(Path(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }
    bool Has(std::string_view name) const { return std::filesystem::exists(Path(name)); }

private:
    std::string path;
};

// Works in another folder for a while.
class WorkingFolderScope {
public:
    explicit WorkingFolderScope(const std::string& folder) : before(WorkingFolder()) {
        ChangeWorkingFolder(folder);
    }
    ~WorkingFolderScope() { ChangeWorkingFolder(before); }
    WorkingFolderScope(const WorkingFolderScope&) = delete;
    WorkingFolderScope& operator=(const WorkingFolderScope&) = delete;

private:
    std::string before;
};
