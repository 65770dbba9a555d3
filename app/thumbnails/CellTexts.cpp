#include "CellTexts.h"

#include "ImageNews.h"
#include "onMainThread.h"

#include <QPointer>

CellTexts::CellTexts(Reader reader, QObject *parent)
    : QObject(parent)
    , m_reader(reader)
{
    connect(&ImageNews::shared(), &ImageNews::lookChanged, this, &CellTexts::readAgain);
    connect(&ImageNews::shared(), &ImageNews::metadataChanged, this, &CellTexts::readAgain);
    connect(&FileReferenceNews::shared(), &FileReferenceNews::replaced, this,
        [this](const KXFSRef &file) { readAgain({file}); });
}

void CellTexts::setWanted(const ImageList &images)
{
    m_wanted = images;
    readMissing();
}

const QStringList *CellTexts::textsOf(const std::shared_ptr<IVImage> &image) const
{
    return m_texts.object(image->fsRef());
}

void CellTexts::clear()
{
    m_texts.clear();
    m_missing.clear();
    readMissing();
}

void CellTexts::setReader(Reader reader)
{
    m_reader = reader;
    clear();
}

void CellTexts::readMissing()
{
    ImageList missing;
    for (const auto &image : std::as_const(m_wanted)) {
        if (!textsOf(image) || m_outdated.contains(image->fsRef()))
            missing.append(image);
    }
    if (missing == m_missing)
        return;
    m_missing = missing;
    m_queue.cancelAllOperations();
    for (auto next = missing.crbegin(); next != missing.crend(); ++next) {
        m_queue.addOperation((*next)->fsRef().identity().device,
            [self = QPointer(this), reader = m_reader, image = *next](std::stop_token) {
                image->knownEdits();
                onMainThread([self, image, texts = reader(*image)] {
                    if (self)
                        self->take(image, texts);
                });
            });
    }
}

void CellTexts::take(const std::shared_ptr<IVImage> &image, const QStringList &texts)
{
    m_texts.insert(image->fsRef(), new QStringList(texts));
    m_outdated.remove(image->fsRef());
    m_missing.removeOne(image);
    Q_EMIT known(image);
}

void CellTexts::readAgain(const QSet<KXFSRef> &files)
{
    for (const KXFSRef &file : files) {
        if (m_texts.contains(file))
            m_outdated.insert(file);
    }
    m_missing.clear();
    readMissing();
}
