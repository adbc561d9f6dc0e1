// The numbers of the commands, by family. Menus, toolbar, keys and panels name commands by them,
// and panel scripts send them, so none may change.
#pragma once

#include <cstdint>

#include "editor/command_id.h"

namespace korvane {

enum class CommandId : int {
    // Files
    newScene = 40084,
    loadScene = 40003,
    saveScene = 40004,
    recentFile1 = 1464,
    recentFile2 = 1465,
    recentFile3 = 1466,
    recentFile4 = 1467,
    recentFile5 = 1468,
    recentFile6 = 1469,
    editComment = 451,
    exit = 40001,

    // Import and export of models
    importModel = 40121,
    export3d = 40161,
    export3ds = 238,
    exportAsc = 236,
    exportPcb = 494,
    exportX = 588,

    // Export of scenes
    exportErl = 502,
    exportTri = 508,
    exportSwf = 510,
    exportMap = 532,
    packPreprocessing = 614,

    // Pictures and movies
    pictureRayCast = 565,
    pictureDepth = 574,
    pictureNormals = 575,
    pictureMapping = 578,
    pictureColours = 579,
    pictureStereoGreen = 633,
    pictureStereoBlue = 634,
    movieRayCast = 581,
    movieRendering = 612,

    // Undo, delete and the journal
    undo = 40086,
    deleteSelection = 40110,
    editJournal = 40002,
    replayJournal = 40213,

    // Creation
    generatedParameters = 40098,
    createCube = 40069,
    createCylinder = 40070,
    createTunnel = 40071,
    createStairs = 40072,
    createTurningStairs = 40073,
    createSphere = 40074,
    createTriangleSphere = 342,
    createCone = 626,
    createTorus = 592,
    createPrism = 40170,
    createGrid = 40203,
    createArc = 40212,
    createHalfPipe = 593,
    createFromBank1 = 40100,
    createFromBank2 = 40101,
    createFromBank3 = 40102,
    createFromBank4 = 40103,
    createTag = 40215,

    // Metaballs and drawn shapes
    createMetaball = 345,
    createSubMetaball = 459,
    compileMetaballs = 346,
    artistMesh = 490,
    artistMeshConfig = 492,

    // The steps of the toolbar. "Positive" and "clockwise" go towards smaller numbers.
    movePositiveX = 40045,
    moveNegativeX = 40051,
    movePositiveY = 40047,
    moveNegativeY = 40048,
    movePositiveZ = 40049,
    moveNegativeZ = 40050,
    turnClockwiseX = 40062,
    turnCounterClockwiseX = 40063,
    turnClockwiseY = 40064,
    turnCounterClockwiseY = 40065,
    turnClockwiseZ = 40066,
    turnCounterClockwiseZ = 40067,
    growX = 40075,
    shrinkX = 40076,
    growY = 40077,
    shrinkY = 40078,
    growZ = 40079,
    shrinkZ = 40080,

    // Transforms
    rotate90X = 40024,
    rotate90Y = 40020,
    rotate90Z = 40022,
    rotate45X = 40112,
    rotate45Y = 40092,
    rotate45Z = 40093,
    rotateMinus90X = 40195,
    rotateMinus90Y = 40196,
    rotateMinus90Z = 40197,
    rotateMinus45X = 40198,
    rotateMinus45Y = 40199,
    rotateMinus45Z = 40200,
    freeRotation = 292,
    resetRotation = 293,
    scaleDouble = 40038,
    scaleHalf = 40123,
    scaleThreeQuarters = 40168,
    scaleHundredfold = 40125,
    scaleHundredth = 40124,
    radialScale = 448,
    alignMinimumX = 40225,
    alignMinimumY = 40226,
    alignMinimumZ = 40227,
    alignMaximumX = 347,
    alignMaximumY = 348,
    alignMaximumZ = 349,
    flipX = 246,
    flipY = 247,
    flipZ = 248,

    // Stored positions
    storePosition1 = 40184,
    storePosition2 = 40185,
    storePosition3 = 40186,
    storePosition4 = 40187,
    readPosition1 = 40189,
    readPosition2 = 40190,
    readPosition3 = 40191,
    readPosition4 = 40192,

    // Pivots
    center = 40089,
    bound = 486,
    apply = 40150,
    close = 325,

    // Meshes
    optimize = 40085,
    rebuild = 305,
    reduce = 297,
    tesselate = 40151,
    tesselateRound = 40210,
    bevel = 519,
    flatten = 629,
    linear = 40153,
    linearMesh = 265,
    linearApprox = 263,
    smoothNormals = 250,
    invertNormals = 40126,
    eliminateDegenerateFaces = 302,
    purify = 304,
    purifyLarge = 315,
    purifyExtraLarge = 316,

    // Faces and vertices
    detach = 264,
    extrudeFaces = 608,
    deleteFaces = 40152,
    splitEdges = 266,
    duplicateVertices = 268,
    mergeVerticesToSingle = 40208,
    mergeCloserVertices = 351,
    setTransparency = 230,
    resetColours = 234,
    resetAllColours = 235,
    resetTags = 40120,
    resetAllTags = 359,

    // Booleans and fusing
    booleanAdd = 40034,
    booleanSub = 40035,
    booleanSplit = 324,
    intersection = 40081,
    toggleBooleanGhosts = 40209,
    toggleExactBooleans = 40211,
    merge = 40119,
    addToSelected = 285,
    fuseSelected = 514,

    // Whole objects
    duplicate = 40165,
    convertToAdded = 261,
    convertToWorld = 277,
    attributes = 40055,
    setNames = 301,
    numberNames = 233,
    scaleScene = 287,
    scaleSceneMapping = 289,

    // Kinds of objects
    setEmpty = 557,
    setPlain = 558,
    setExterior = 559,
    setAllExterior = 303,
    setAllDynamic = 476,
    setAllFixed = 473,
    setAllUnbreakable = 474,
    setAllBox = 501,
    setAllMesh = 500,

    // Reflections
    setReflection = 40155,
    setPlanesToReflection = 543,
    resetReflectionPlanes = 40166,
    resetReflectionFaces = 40156,

    // Property texts
    staticPhysicLink = 243,
    physicLink = 244,
    deformable = 281,
    deformableWind = 282,
    selectionContext = 354,
    setBlocking = 472,
    resetAddedScripts = 513,

    // Selection
    selectAllWorld = 516,
    selectAllAdded = 515,
    invertSelection = 628,
    selectWorldByName = 470,
    selectAddedByName = 602,
    selectAddedByScript = 509,

    // Edit modes
    faceSelectionMode = 40096,
    vertexSelectionMode = 40202,
    faceCreationMode = 40222,
    multipleSelectionMode = 40179,
    addedObjectMode = 40164,
    lightSetMode = 40114,
    lightEditMode = 40154,
    vegetalEditMode = 40204,
    poseVegetalMode = 40304,
    poseAddedMode = 40305,
    paintingMode = 40230,
    mappingMode = 40232,
    bonesEditMode = 40129,
    curveX = 40234,
    curveY = 40236,
    curveZ = 40239,
    stretchX = 40240,
    stretchY = 40241,
    stretchZ = 40242,

    // The bank
    loadBank1 = 40172,
    loadBank2 = 40173,
    loadBank3 = 40174,
    loadBank4 = 40175,
    getBank1 = 254,
    getBank2 = 258,
    getBank3 = 259,
    getBank4 = 260,
    replaceByBank1 = 307,
    replaceByBank2 = 308,
    replaceByBank3 = 309,
    replaceByBank4 = 310,
    addBankDetails1 = 504,
    addBankDetails2 = 505,
    addBankDetails3 = 506,
    addBankDetails4 = 507,
    gridFromBank1 = 534,
    gridFromBank2 = 535,
    gridFromBank3 = 536,
    gridFromBank4 = 537,
    replaceByBankGrid = 549,
    getToReplicate = 496,

    // Plants
    createVegetal = 40206,
    getVegetalToPose = 478,
    detachLeaves = 327,

    // Mappers
    mapAllAutomatically = 40088,
    mapAutomatically = 40157,
    mapPlanar = 40217,
    mapPlanarBound = 40221,
    mapSpherical = 40216,
    mapCylindrical = 40220,
    mapCharacter = 249,
    mapForPainting = 270,
    projectMapping = 276,

    // Textures
    loadTexture = 40082,
    loadBumpMap = 40118,
    textureModifier = 40083,
    setTexture = 40116,
    setWorldTexture = 441,
    setFacesTexture = 40117,
    setGroundTexture = 40183,
    pasteTexture = 271,
    toggleDisplacementMapping = 40182,

    // Colours and directions of light
    lightParameters = 0,
    ambientColour = 40171,
    dayLightColour = 40207,
    lightColour = 40178,
    setDayLightVector = 40228,
    cameraFromDayLight = 322,
    backupDayLightVector = 319,
    restoreDayLightVector = 320,

    // Lighting
    toggleLighting = 40115,
    relightObject = 40169,
    viewLightmaps = 40181,
    antsSetup = 40223,

    // Skeletons and morph frames
    newBiped = 40148,
    newQuadruped = 550,
    treeWeights = 40137,
    pokeBone = 284,
    deleteSkeleton = 338,
    compileMorphObject = 269,
    convertToBones = 241,
    getKeyMorph = 239,

    // Files of bones and keys
    pasteBoneKeys = 701,
    exportBoneTree = 702,
    importBoneTree = 703,
    importAnimation = 704,
    exportAnimation = 705,
    calculateScriptAnimation = 706,

    // Scripts
    editScript = 453,
    compileScript = 616,
    debugScript = 601,
    scriptParameters = 541,
    scriptsOverview = 523,

    // The view
    toggleEmptyObjects = 40094,
    toggleExteriorObjects = 40095,
    toggleCullInSelection = 40233,
    dontDrawAbove = 569,
    dontDrawBehind = 570,
    drawAll = 571,
    fitObject = 587,
    fitScene = 615,
    drawSolid = 603,
    drawWireframe = 604,

    // Options and help
    settings = 296,
    help = 340,
    tutorials = 635,
    advices = 555,
    website = 595,
    about = 40229,
    nothingToDo = 707,
};

// Callers from outside name a command by a number: from `firstCommandNumber` on by its id, and from
// 0 to 38 by its place in the list of command_ids.cpp. `noCommand` for all others.
constexpr int64_t firstCommandNumber = 1'000'000;
CommandId commandOfNumber(int64_t number);

} // namespace korvane
