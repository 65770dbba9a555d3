#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <vector>

class QPDF;
class QPageLayout;
struct Edits;

// The pages of a PDF document on their way to paper. They stay what they are: text, lines and pictures. For
// workers; throws std::exception.
class DocumentPages {
public:
    explicit DocumentPages(const std::filesystem::path &document);
    ~DocumentPages();

    int count() const;

    // Those who read the sheets on a screen get each upright; a printer gets all in the way that its paper
    // lies.
    enum class Reader { Screen, Printer };
    using Progress = std::function<void(double)>; // from 0 to 1; may throw, to stop
    // Each page gets a sheet that it fills, after a quarter turn where that makes it larger. Pages count from
    // 0, and may come again.
    void write(const std::filesystem::path &file, const std::vector<int> &pages, const Edits &edits,
        const QPageLayout &paper, Reader reader, const Progress &progress) const;

private:
    const std::unique_ptr<QPDF> m_document;
};
