#pragma once

#include "DisplayPrefs.h"
#include "ImageManager.h"

#include <map>

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

class ImageViewCanvas;
class IVLoadingView;
class IVObjectsController;

// Brings the current image of a list to a canvas, and steps through the list. The image on screen stays until
// the next one is loaded; one that takes long is shown as far as it has arrived. The neighbours are loaded
// ahead, and several more while the user steps quickly.
class CanvasLoader : public QObject {
    Q_OBJECT
public:
    explicit CanvasLoader(ImageViewCanvas &canvas, QObject *parent = nullptr);

    // Answers the list before, if any. Both are the loader's children.
    IVObjectsController *exchangeList(IVObjectsController *list);
    IVObjectsController *list() const { return m_list; }
    // What says whether the first image follows the last. At first it is the viewer's setting.
    void setLoopSetting(const Setting<bool> &setting);
    // Damaged images never come to the canvas while there is another, also where the user wants them listed.
    void setPassesDamaged(bool passes) { m_passesDamaged = passes; }

    void viewImage(const std::shared_ptr<IVImage> &image);
    // The one on screen, or while there is none, the one on its way.
    const std::shared_ptr<IVImage> &visibleImage() const;
    // What a panel tells of. Who types in it after "Next" means the next image, though the last one may still
    // be on screen, or only come to it.
    std::shared_ptr<IVImage> imageFor(const QWidget &panel) const;
    bool isBehind() const; // the list's current image isn't on screen yet

    bool canStep(int steps) const;
    void step(int steps);
    // Beyond the first and the last frame are the other images.
    void stepFrameOrImage(int direction);
    // The list needn't hold an image, so nobody waits to be told that it has gone.
    void leaveIfGone(const std::shared_ptr<IVImage> &image);

    // No image comes to the canvas any more.
    void stop();

Q_SIGNALS:
    void listChanged(); // it is another one
    void imageWanted(const std::shared_ptr<IVImage> &image); // and on its way, while the last one is shown
    void keptWaiting(); // the canvas is hidden, and its picture takes a while
    void emptied(); // the last image has gone

private:
    void applyLoop();
    void notePace();
    void loadNeighbours();
    void imageLoaded(const std::shared_ptr<IVImage> &image);
    void imageFailed(const std::shared_ptr<IVImage> &image);
    void startProgressiveDisplay();
    void showWhatArrived(const std::shared_ptr<IVImage> &image);
    void selectionDidChange();
    void imagesChanged(const ImageList &added, const ImageList &updated, const ImageList &removed);
    std::shared_ptr<IVImage> nearest(
        const std::shared_ptr<IVImage> &image, int direction, bool (*isPassed)(const IVImage &)) const;

    ImageViewCanvas &m_canvas;
    IVLoadingView *const m_loadingView;
    IVObjectsController *m_list = nullptr;
    std::shared_ptr<IVImage> m_scheduledImage; // asked for, and not loaded yet
    std::map<std::shared_ptr<IVImage>, ImageManager::RequestPtr>
        m_loads; // the current image and its neighbours
    const Setting<bool> *m_loop = nullptr;
    bool m_passesDamaged = false;
    int m_direction = 1; // of the last step
    int m_hurry = 0; // 1 or -1 while the user steps quickly in that direction
    std::shared_ptr<IVImage> m_reached; // by the last step
    QElapsedTimer m_lastStep;
    QTimer m_patience;
};
