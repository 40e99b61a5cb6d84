/*
 * Converts storeys of walls, rooms and things into the records of an IFC file. The shared records
 * for units and coordinates come first, then project, site and building, and then each storey with
 * its contents. Each call that adds a record returns a reference, which later records use to point
 * to it, so parts are written before the relations that join them. All nested functions share one
 * `StepFile` and one id counter, and the text is put together at the very end.
 */
import { fillingOf, lengthOf, boxInWall, boxBody, type Body, type Point, type Wall } from './shapes'
import { enumValue, DERIVED, NONE, type Raw, StepFile, type Value, integer } from './step'

export interface Room {
  name: string
  /**
   * Needs at least one corner, and does not repeat the first at the end.
   */
  outline: readonly Point[]
  height: number
}

/**
 * A part of a storey, such as a floor, a stair or a piece of furniture: its IFC type, and the
 * solids that it consists of. Walls and rooms have types of their own.
 */
export interface Thing {
  /**
   * Written with `IFC` in front. All of these types take the same attributes after their shape, a
   * tag and a predefined type, and a new one must do so too.
   */
  type:
    | 'SLAB'
    | 'ROOF'
    | 'STAIR'
    | 'RAILING'
    | 'COVERING'
    | 'FURNITURE'
    | 'GEOGRAPHICELEMENT'
    | 'BUILDINGELEMENTPROXY'
  name: string
  bodies: Body[]
}

export interface Storey {
  name: string
  /**
   * Metres above the ground. It shifts everything in the storey, whose solids are therefore
   * measured from its floor.
   */
  elevation: number
  walls: Wall[]
  rooms: Room[]
  things: Thing[]
}

const PLASTER = '#f3eee5'
const DIGITS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz_$'

/** Returns a house as an IFC file, which any program for building models can open. */
export function writeModel(name: string, storeys: readonly Storey[]): string {
  const file = new StepFile()
  // Counts anew for each call, so the same house gets the same ids each time. Inserting an element
  // changes the ids of those written after it.
  let ids = 0
  /**
   * Returns the attributes with which each IFC record of the building begins: an id, no owner, a
   * name, no description.
   */
  const rootAttributes = (title: string | null): Value[] => [idOf(++ids), NONE, title, NONE]

  const point = (...at: number[]) => file.addOnce('IFCCARTESIANPOINT', at)
  const direction = (...way: number[]) => file.addOnce('IFCDIRECTION', way)
  // The three attributes are the origin, the local z axis and the local x axis. For an upright
  // body, z points east and x points north, which leaves y pointing up. An outline given as
  // (north, up) then stands vertically, and `z` becomes a distance to the east.
  const axes = (z: number, upright = false) =>
    file.addOnce(
      'IFCAXIS2PLACEMENT3D',
      upright ? point(z, 0, 0) : point(0, 0, z),
      upright ? direction(1, 0, 0) : direction(0, 0, 1),
      upright ? direction(0, 1, 0) : direction(1, 0, 0),
    )
  const placeIn = (outer: Raw | null, z = 0) => file.add('IFCLOCALPLACEMENT', outer, axes(z))

  const context = file.add(
    'IFCGEOMETRICREPRESENTATIONCONTEXT',
    NONE,
    'Model',
    integer(3),
    0.00001,
    axes(0),
    NONE,
  )
  const unit = (kind: string, measure: string) =>
    file.add('IFCSIUNIT', DERIVED, enumValue(kind), NONE, enumValue(measure))
  const units = file.add('IFCUNITASSIGNMENT', [
    unit('LENGTHUNIT', 'METRE'),
    unit('AREAUNIT', 'SQUARE_METRE'),
    unit('VOLUMEUNIT', 'CUBIC_METRE'),
    unit('PLANEANGLEUNIT', 'RADIAN'),
  ])

  // Expects the form `#rrggbb`. For '#c7a27a' the parts are 199, 162 and 122, which become
  // 0.78039, 0.63529 and 0.47843. Bodies of equal colour and transparency share one style.
  function style(colour: string, transparency = 0) {
    const parts = [1, 3, 5].map((at) => parseInt(colour.slice(at, at + 2), 16) / 255)
    const rgb = file.addOnce('IFCCOLOURRGB', NONE, ...parts)
    const rendering = file.addOnce(
      'IFCSURFACESTYLERENDERING',
      ...[rgb, transparency, NONE, NONE, NONE, NONE, NONE, NONE],
      enumValue('NOTDEFINED'),
    )
    return file.addOnce('IFCSURFACESTYLE', colour, enumValue('BOTH'), [rendering])
  }

  function solid({ outline, from, length, upright, colour, clear }: Body): Raw {
    // The profile must be a closed curve, so the line returns to its first corner.
    const corners = [...outline, outline[0]!].map((corner) => point(...corner))
    const line = file.add('IFCPOLYLINE', corners)
    const profile = file.add('IFCARBITRARYCLOSEDPROFILEDEF', enumValue('AREA'), NONE, line)
    // This is relative to the axes of the body, so an upright one is extruded to the east by the
    // same direction.
    const up = direction(0, 0, 1)
    const body = file.add('IFCEXTRUDEDAREASOLID', profile, axes(from, upright), up, length)
    // The styled item points to the body, not the other way round, so nothing needs its reference.
    file.add('IFCSTYLEDITEM', body, [style(colour, clear)], NONE)
    return body
  }

  const shape = (bodies: Body[]) =>
    file.add('IFCPRODUCTDEFINITIONSHAPE', NONE, NONE, [
      file.add('IFCSHAPEREPRESENTATION', context, 'Body', 'SweptSolid', bodies.map(solid)),
    ])

  const aggregate = (whole: Raw, parts: Raw[]) =>
    file.add('IFCRELAGGREGATES', ...rootAttributes(null), whole, parts)

  const project = file.add(
    'IFCPROJECT',
    ...rootAttributes(name),
    NONE,
    NONE,
    NONE,
    [context],
    units,
  )
  const ground = placeIn(null)
  const site = file.add(
    'IFCSITE',
    ...[...rootAttributes('Garden'), NONE, ground, NONE, NONE, enumValue('ELEMENT')],
    ...[NONE, NONE, NONE, NONE, NONE],
  )
  const house = file.add(
    'IFCBUILDING',
    ...[
      ...rootAttributes(name),
      NONE,
      placeIn(ground),
      NONE,
      NONE,
      enumValue('ELEMENT'),
      NONE,
      NONE,
      NONE,
    ],
  )
  aggregate(project, [site])
  aggregate(site, [house])
  aggregate(
    house,
    storeys.map((storey) => writeStorey(storey)),
  )
  return file.text(`${name}.ifc`, 'IFC4')

  function writeStorey({ name: title, elevation, walls, rooms, things }: Storey): Raw {
    const place = placeIn(ground, elevation)
    const record = file.add(
      'IFCBUILDINGSTOREY',
      ...[...rootAttributes(title), NONE, place, NONE, NONE, enumValue('ELEMENT'), elevation],
    )
    // Places the element relative to the storey and writes the attributes that all products share.
    // `rest` must hold the remaining ones in the order of the IFC type.
    const product = (type: string, elementName: string, bodies: Body[], ...rest: Value[]) =>
      file.add(
        `IFC${type}`,
        ...rootAttributes(elementName),
        NONE,
        placeIn(place),
        shape(bodies),
        ...rest,
      )

    const parts = [
      ...things.map(({ type, name: elementName, bodies }) =>
        product(type, elementName, bodies, NONE, enumValue('NOTDEFINED')),
      ),
      ...walls.flatMap((wall) => writeWall(wall, product)),
    ]
    // Walls, doors, windows and things are contained in the storey, whereas rooms are spaces and
    // become parts of it through `aggregate`.
    file.add('IFCRELCONTAINEDINSPATIALSTRUCTURE', ...rootAttributes(null), parts, record)
    aggregate(
      record,
      rooms.map(({ name: elementName, outline, height }) => {
        // A room is a solid too, but a fully transparent one, so it does not hide what stands in
        // it.
        const air = { outline, from: 0, length: height, colour: '#ffffff', clear: 1 }
        return product(
          'SPACE',
          elementName,
          [air],
          elementName,
          enumValue('ELEMENT'),
          enumValue('INTERNAL'),
          NONE,
        )
      }),
    )
    return record
  }

  type Product = (type: string, elementName: string, bodies: Body[], ...rest: Value[]) => Raw

  function writeWall(wall: Wall, product: Product): Raw[] {
    const { name: title, thickness, height, openings = [] } = wall
    const wallBox = boxInWall(wall, 0, lengthOf(wall), thickness)(0, height)
    const record = product('WALL', title, [boxBody(wallBox, PLASTER)], NONE, enumValue('SOLIDWALL'))
    const fillings = openings.flatMap((opening) => {
      const { kind, at, width, height: tall, sill = 0 } = opening
      // The hole is deeper than the wall. If it had the same depth, the surface of the wall could
      // remain visible in front of it.
      const hole = boxInWall(wall, at - width / 2, width, thickness + 0.2)(sill, tall)
      const air = product(
        'OPENINGELEMENT',
        title,
        [boxBody(hole, '#ffffff')],
        NONE,
        enumValue('OPENING'),
      )
      file.add('IFCRELVOIDSELEMENT', ...rootAttributes(null), record, air)
      // A passage keeps its hole but gets neither a frame nor a leaf.
      if (kind === 'passage') return []
      const isWindow = kind === 'window'
      // A gate is written as a door. Both types take the height before the width.
      const filling = product(
        isWindow ? 'WINDOW' : 'DOOR',
        title,
        fillingOf(wall, opening),
        ...[NONE, tall, width, enumValue(isWindow ? 'WINDOW' : 'DOOR')],
        ...[enumValue(isWindow ? 'SINGLE_PANEL' : 'SINGLE_SWING_LEFT'), NONE],
      )
      file.add('IFCRELFILLSELEMENT', ...rootAttributes(null), air, filling)
      return [filling]
    })
    // The holes are left out, because they belong to the wall through their own relation and not
    // to the storey.
    return [record, ...fillings]
  }
}

/** Returns an IFC id, which has 22 digits in base 64. */
function idOf(number: number): string {
  // Digits are added from the right: 65 gives '1' for the remainder and another '1' for the 64, so
  // the id is '11' with 20 zeros in front.
  let text = ''
  for (let rest = number; rest > 0; rest = Math.floor(rest / 64)) text = DIGITS[rest % 64] + text
  return text.padStart(22, '0')
}
