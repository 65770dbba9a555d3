#include "offerCompanions.h"

#include "IVDirectoryRoot.h"
#include "fileUrls.h"
#include "withCompanions.h"

#include <QDrag>
#include <QMimeData>
#include <QUrl>

using Paths = std::vector<std::filesystem::path>;

void offerCompanions(const QDrag &drag)
{
    struct Offer {
        Paths toCopy;
        Paths toMove;
        Qt::DropAction action = Qt::CopyAction;
    };
    QMimeData *data = drag.mimeData();
    const Paths files = filesOf(*data);
    const auto offer = std::make_shared<Offer>(Offer{files, files});
    const auto update = [=] {
        QList<QUrl> urls;
        for (const auto &file : offer->action == Qt::MoveAction ? offer->toMove : offer->toCopy)
            urls.append(urlOf(file));
        data->setUrls(urls);
    };
    QObject::connect(&drag, &QDrag::actionChanged, data, [=](Qt::DropAction action) {
        offer->action = action;
        update();
    });
    IVDirectoryRoot::sharedRoot().ask(
        files.front(), data, [=] { return withCompanions(files); },
        [=](const Paths &all) {
            offer->toMove = all;
            update();
        });
}
