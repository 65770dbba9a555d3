#pragma once

#include "PrintView.h"
#include "SharedObject.h"

#include <optional>

class QPrinter;
class QWidget;

// The Print command. What the user chose is offered again while the program runs.
class Printing : public SharedObject<Printing> {
public:
    // Asks about one job after the other, until the user cancels. The frame is that of each picture.
    void print(ImageList images, QWidget *window, int frame = 0);

    // Takes the next job out of a list: all pictures together, or one document. Movies make none.
    static ImageList takeJob(ImageList &images);

private:
    std::shared_ptr<QPrinter> makePrinter() const;
    void askForPrinter(const PrintView &job, const std::shared_ptr<QPrinter> &printer, const ImageList &rest,
        QWidget *window);

    PrintLayout m_layout{.autoOrientation = true};
    std::optional<QPageLayout> m_paper; // as the last dialog left it
    std::optional<QPageLayout> m_chosenPaper; // for pictures. Without one, each printer's own is offered.
    QString m_printerName;
};
