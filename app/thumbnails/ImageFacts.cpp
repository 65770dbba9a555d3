#include "ImageFacts.h"

#include "ImageNews.h"
#include "onMainThread.h"

#include <QPointer>

ImageFacts::ImageFacts(Reader reader, QObject *parent)
    : QObject(parent)
    , m_reader(reader)
{
    connect(&ImageNews::shared(), &ImageNews::lookChanged, this, &ImageFacts::readAgain);
    connect(&ImageNews::shared(), &ImageNews::metadataChanged, this, &ImageFacts::readAgain);
    connect(&FileReferenceNews::shared(), &FileReferenceNews::replaced, this,
        [this](const KXFSRef &file) { readAgain({file}); });
}

void ImageFacts::setWanted(const ImageList &images)
{
    m_wanted = images;
    readMissing();
}

const QStringList *ImageFacts::factsOf(const std::shared_ptr<IVImage> &image) const
{
    return m_facts.object(image->fsRef());
}

void ImageFacts::clear()
{
    m_facts.clear();
    m_missing.clear();
    readMissing();
}

void ImageFacts::setReader(Reader reader)
{
    m_reader = reader;
    clear();
}

void ImageFacts::readMissing()
{
    ImageList missing;
    for (const auto &image : std::as_const(m_wanted)) {
        if (!factsOf(image) || m_outdated.contains(image->fsRef()))
            missing.append(image);
    }
    if (missing == m_missing)
        return;
    m_missing = missing;
    m_queue.cancelAllOperations();
    for (auto next = missing.crbegin(); next != missing.crend(); ++next) {
        m_queue.addOperation((*next)->fsRef().identity().device,
            [self = QPointer(this), reader = m_reader, image = *next](std::stop_token) {
                image->edits();
                onMainThread([self, image, facts = reader(*image)] {
                    if (self)
                        self->take(image, facts);
                });
            });
    }
}

void ImageFacts::take(const std::shared_ptr<IVImage> &image, const QStringList &facts)
{
    m_facts.insert(image->fsRef(), new QStringList(facts));
    m_outdated.remove(image->fsRef());
    m_missing.removeOne(image);
    Q_EMIT known(image);
}

void ImageFacts::readAgain(const QSet<KXFSRef> &files)
{
    for (const KXFSRef &file : files) {
        if (m_facts.contains(file))
            m_outdated.insert(file);
    }
    m_missing.clear();
    readMissing();
}
